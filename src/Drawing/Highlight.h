// What is selected has a tint of the desktop's highlight.
#pragma once

#include "Containers/Array.h"
#include "Foundation/Geometry.h"

struct GraphicsState;

// Where a rectangle has round corners.
struct RoundSides
{
    bool top = false, bottom = false;
};

struct Highlight
{
    Array<Point> shape;
    RGBColor ground, tinted; // the colour behind the text, without and with the tint
    RGBColor full;
};
Highlight HighlightOf(GraphicsState const& state, Rect const& rect, RoundSides round);
