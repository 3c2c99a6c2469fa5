// Controls with a size of their own cut off what is too large for them.
#pragma once

#include "Boxes/Box.h"

// Draws the box as Box::draw does, its children within the place, which is given in the box's
// coordinates.
bool DrawWithClippedContent(Box& box, Rect place, int x, int y, int position, DrawingWalk& data);
