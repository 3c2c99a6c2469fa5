#include "Boxes/Wrappers/Highlighting.h"

#include "Boxes/BoxWalks.h"
#include "Layout/BoxOrnaments.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

bool IsDrawnHighlighted(CellStyle const* style)
{
    return style && GetCellStyleBool(style, StyleOption::DrawHighlighted);
}

bool DrawWithHighlight(Box& box, int x, int y, int position, DrawingWalk& data)
{
    if (!box.resolvedStyle || !GetCellStyleBool(box.resolvedStyle, StyleOption::ShowContents))
        return box.traverseChildren(x, y, position, data);
    box.drawUnderlay(x, y, position, data);
    const bool isStopped = box.traverseChildren(x, y, position, data);
    if (IsDrawnHighlighted(box.resolvedStyle))
        DrawBoxOrnament(box, position, x, y, BoxOrnament::Highlight, data);
    box.drawOverlay(x, y, position, data);
    return isStopped;
}
