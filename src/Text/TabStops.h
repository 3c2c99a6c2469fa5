// Tabs: how wide they are, and the leader that fills them.
#pragma once

#include "Foundation/Geometry.h"

class NGraphics;
class VXRec;
struct FormatRec;
struct sCellStyle;

// From x in the line to the next stop.
FixCoord TabWidth(VXRec const& text, FormatRec const& run, FixCoord x);

bool HasTabLeader(sCellStyle const* style);
void DrawTabLeader(NGraphics& graphics, sCellStyle const* style, FixCoord x, FixCoord width,
                   FixCoord baseline);
