// Tabs: how wide they are, and the leader that fills them.
#pragma once

#include "Foundation/Geometry.h"

class Graphics;
class StyledText;
struct TextRun;
struct CellStyle;

// From x in the line to the next stop.
FixCoord TabWidth(StyledText const& text, TextRun const& run, FixCoord x);

bool HasTabLeader(CellStyle const* style);
void DrawTabLeader(Graphics& graphics, CellStyle const* style, FixCoord x, FixCoord width, FixCoord baseline);
