// Objects can hold texts with objects. However deep they lie in each other, measuring and drawing them stays
// within the stack: what lies deeper than anybody can see takes no room.
#pragma once

#include "Text/TextObject.h"

class Graphics;

TextObjectMetrics MeasureObject(TextObjectPlace const& place);
void DrawObject(Graphics& graphics, TextObjectPlace const& place, Point baseline, bool fillsBackground,
                FixCoord above, FixCoord below);
