// Calls of the drawing interface that a kernel sends, to see what becomes of them:
// {NSetForeground[RGBColor[1, 0, 0]], NPaintRect[{0, 0, 10, 5}]}.
#pragma once

#include "Expressions/ExprObject.h"

// As a Graphics expression of one raster, so large in points. A call that is no such one ends the drawing,
// and a red cross says so. Null when there is no picture of that size.
ExprRef ReplayDrawingCalls(ExprObject const& calls, int width, int height);
