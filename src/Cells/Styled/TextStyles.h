// The styles of the characters in a cell's text: what surrounds them, the named style of their run, and what
// the run sets itself. Links and values keep the options of their boxes there too.
#pragma once

#include "Options/BoxTypeNumbers.h"

class BoxMetaclass;
class EvaluationContext;
class VXRec;
struct sCellStyle;

// Works out every run's style anew, and lets objects find theirs.
void RestyleRuns(VXRec& text, sCellStyle* around);

// What boxes of a type with the options of that style lay over the style around them.
sCellStyle* LayBoxStyles(EvaluationContext& context, sCellStyle* around, sCellStyle const* options,
                         BoxTypeNumber type);

// Null before there are types of boxes.
BoxMetaclass const* BoxOptionsOf(sCellStyle const* style, BoxTypeNumber type);
sCellStyle* WithBoxOptions(sCellStyle* style, BoxMetaclass const* options);
// None of these options is set any more.
sCellStyle* WithoutBoxOptions(sCellStyle* style, BoxTypeNumber type);
sCellStyle* WithoutValueBoxOptions(sCellStyle* style);
