// Lengths from a cell's options, at the size that it is laid out in.
#pragma once

#include "Options/CellStyle.h"
#include "Options/Font.h"

// In pairs of lengths, such as CellSize.
constexpr FixCoord AutomaticLength = OptionCode::AutomaticSize;

// What the keywords of rectangles and sizes stand for; any other number is itself.
constexpr FixCoord ResolveLengthKeyword(FixCoord value)
{
    constexpr FixCoord firstKeyword = OptionCode::NoMargin;
    // None, Automatic, True, False, one that means nothing here, Tiny, Small, Medium, Large
    constexpr FixCoord points[] = {0, 3, 1, 0, 0, 1, 2, 3, 7};
    const int index = value - firstKeyword;
    return index >= 0 && index < int(std::size(points)) ? points[index] * FixCoordsPerPoint : value;
}

inline FixCoord ScaledLength(CellStyle const* style, FixCoord length)
{
    return BoundedFixCoord(std::int64_t(length * GetFontMagnificationRatio(style->font)));
}

// Each side by itself.
Rect ScaledSides(CellStyle const* style, StyleOption option);
