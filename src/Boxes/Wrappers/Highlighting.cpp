#include "Boxes/Wrappers/Highlighting.h"

#include "Boxes/Traversal.h"
#include "Layout/BoxOrnaments.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

bool IsDrawnHighlighted(sCellStyle const* style)
{
    constexpr int no = -1000;
    return style && GetCellStyleInt(style, CellStyleCommand::DrawHighlighted) != no;
}

bool DrawWithHighlight(Box& box, int x, int y, int position, DrawData& data)
{
    if (!box.cstyle || !GetCellStyleBool(box.cstyle, CellStyleCommand::ShowContents))
        return box.traverseChildren(x, y, position, data);
    box.drawUnderlay(x, y, position, data);
    const bool isStopped = box.traverseChildren(x, y, position, data);
    if (IsDrawnHighlighted(box.cstyle))
        DrawBoxOrnamentation(box, position, x, y, BoxOrnament::Highlight, data);
    box.drawOverlay(x, y, position, data);
    return isStopped;
}
