#include "Drawing/Fonts/LineHeights.h"

#include "Drawing/Fonts/FontMetrics.h"
#include "Options/CellStyle.h"
#include "Options/Font.h"
#include "Options/StyleOptionNumbers.h"

FixCoord LineSpacingForHeight(CellStyle const* style, FixCoord height)
{
    // {factor, points}
    FloatPoint const& spacing = GetCellStyleFloatPoint(style, StyleOption::LineSpacing);
    return PointsToFixCoord((spacing.x - 1) * FixCoordToPoints(height) +
                            spacing.y * GetFontMagnificationRatio(style->font));
}

void GetStyleFontAscentDescent(CellStyle const* style, FixCoord& ascent, FixCoord& descent, FixCoord* extra)
{
    GetFontAscentDescent(style->font, ascent, descent);
    if (!IsOutlineFont(style->font)) {
        ascent = CeilToPoint(ascent);
        descent = CeilToPoint(descent);
    }
    const FixCoord spacing = LineSpacingForHeight(style, ascent + descent);
    if (extra) {
        *extra = spacing;
        return;
    }
    ascent += spacing - spacing / 2;
    descent += spacing / 2;
}

FixCoord GetStyleLineHeight(CellStyle const* style)
{
    const FixCoord height = GetFontLineHeight(style->font);
    return height + LineSpacingForHeight(style, height);
}
