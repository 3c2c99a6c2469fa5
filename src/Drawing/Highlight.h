// What is selected has a tint of the desktop's highlight.
#pragma once

#include "Containers/NArray.h"
#include "Foundation/Geometry.h"

class NGState;

struct Highlight
{
    NArray<NPoint> shape;
    RGBColor ground, tinted; // the colour behind the text, without and with the tint
    RGBColor full;
};
// Of a rectangle whose upper or lower corners may be rounded.
Highlight HighlightOf(NGState const& state, NRect const& rect, bool roundTop, bool roundBottom);
