#include "Drawing/Fonts/LineHeights.h"

#include "Options/CellStyle.h"
#include "Options/NoteFont.h"

FixCoord LineSpacingForHeight(sCellStyle const* style, FixCoord height)
{
    // {factor, points}
    FloatPoint const& spacing = GetCellStyleFloatPoint(style, CellStyleCommand::LineSpacing);
    return PointsToFixCoord((spacing.x - 1) * FixCoordToPoints(height) +
                            spacing.y * style->font->magnification);
}
