// A page with everything that drawing objects draw, for comparing one back end with another.
#pragma once

#include "Drawing/Graphics.h"

constexpr Rect DrawingPageRect{0, 0, 480 * FixCoordsPerPoint, 640 * FixCoordsPerPoint};

void DrawPage(Graphics& graphics);
