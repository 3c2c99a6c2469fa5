// What is selected has a tint of the desktop's highlight.
#pragma once

#include "Containers/Array.h"
#include "Foundation/Geometry.h"

class GraphicsState;

struct Highlight
{
    Array<Point> shape;
    RGBColor ground, tinted; // the colour behind the text, without and with the tint
    RGBColor full;
};
// Of a rectangle whose upper or lower corners may be rounded.
Highlight HighlightOf(GraphicsState const& state, Rect const& rect, bool roundTop, bool roundBottom);
