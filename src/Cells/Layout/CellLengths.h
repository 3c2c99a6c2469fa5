// Lengths from a cell's options, at the size that it is laid out in.
#pragma once

#include "Options/CellStyle.h"
#include "Options/NoteFont.h"

// In pairs of lengths, such as CellSize.
constexpr FixCoord AutomaticLength = -32014;

// The names among the values of CellBaseline.
enum class CellBaselineKeyword
{
    Top = -32015,
    Bottom,
    Baseline,
    Axis,
    Center
};

// What the keywords of rectangles and sizes stand for; any other number is itself.
constexpr FixCoord ResolveLengthKeyword(FixCoord value)
{
    constexpr FixCoord firstKeyword = -32015;
    // None, Automatic, True, False, one that means nothing here, Tiny, Small, Medium, Large
    constexpr FixCoord points[] = {0, 3, 1, 0, 0, 1, 2, 3, 7};
    const int index = value - firstKeyword;
    return index >= 0 && index < int(std::size(points)) ? points[index] * FixCoordsPerPoint : value;
}

inline FixCoord ScaledLength(sCellStyle const* style, FixCoord length)
{
    return BoundedFixCoord(std::int64_t(length * GetNoteFontMagnificationRatio(style->font)));
}

// Each side by itself.
NRect ScaledSides(sCellStyle const* style, CellStyleCommand option);
