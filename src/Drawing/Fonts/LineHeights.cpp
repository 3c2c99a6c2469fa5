#include "Drawing/Fonts/LineHeights.h"

#include "Drawing/Fonts/FontMetrics.h"
#include "Options/CellStyle.h"
#include "Options/NoteFont.h"
#include "Options/StyleOptionNumbers.h"

FixCoord LineSpacingForHeight(sCellStyle const* style, FixCoord height)
{
    // {factor, points}
    FloatPoint const& spacing = GetCellStyleFloatPoint(style, CellStyleCommand::LineSpacing);
    return PointsToFixCoord((spacing.x - 1) * FixCoordToPoints(height) +
                            spacing.y * GetNoteFontMagnificationRatio(style->font));
}

void GetStyleFontAscentDescent(sCellStyle const* style, FixCoord& ascent, FixCoord& descent, FixCoord* extra)
{
    GetNoteFontAscentDescent(style->font, ascent, descent);
    if (!NoteFontTypeIsOne(style->font)) {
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

FixCoord GetStyleLineHeight(sCellStyle const* style)
{
    const FixCoord height = GetNoteFontLineHeight(style->font);
    return height + LineSpacingForHeight(style, height);
}
