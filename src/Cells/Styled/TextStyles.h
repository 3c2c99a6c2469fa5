// The styles of the characters in a cell's text: what surrounds them, the named style of their run, and what
// the run sets itself. Links and values keep the options of their boxes there too.
#pragma once

#include "Options/BoxTypeNumbers.h"

class BoxOptions;
class EvaluationContext;
class StyledText;
struct CellStyle;

// Works out every run's style anew, and lets objects find theirs.
void RestyleRuns(StyledText& text, CellStyle* around);

// What boxes of a type with the options of that style lay over the style around them.
CellStyle* LayBoxStyles(EvaluationContext& context, CellStyle* around, CellStyle const* options,
                        BoxTypeNumber type);

// Null before there are types of boxes.
BoxOptions const* BoxOptionsOf(CellStyle const* style, BoxTypeNumber type);
CellStyle* WithBoxOptions(CellStyle* style, BoxOptions const* options);
// None of these options is set any more.
CellStyle* WithoutBoxOptions(CellStyle* style, BoxTypeNumber type);
CellStyle* WithoutValueBoxOptions(CellStyle* style);
