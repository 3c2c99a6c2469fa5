#include "Export/CellSheet.h"

#include "Cells/CellOperations.h"
#include "Cells/InlineHost.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellLayout.h"
#include "Drawing/NGraphics.h"
#include "Drawing/Port.h"
#include "Foundation/Transform2D.h"
#include "Notebook/CellList.h"
#include "Notebook/View/CellDrawing.h"

#include <algorithm>

namespace {

void add(NRect& all, NRect area, NPoint corner)
{
    if (area.isEmpty())
        return;
    OffsetNRect(area, corner.x, corner.y);
    all.unionWith(area);
}

NRect contentOf(cellRecord const& cell)
{
    NRect content = cell.frame.content;
    content.right = content.left + cell.measures.contentWidth;
    content.bottom = content.top + cell.measures.contentHeight;
    return content;
}

}

CellSheet::CellSheet(CellList const& list)
{
    if (list.size() == 1) {
        *this = CellSheet(*list.first());
        return;
    }
    for (cellRecord& cell : list) {
        LayoutCell(cell);
        place(cell, {0, page.bottom});
        const bool hasBorder = CellHasOwnBackground(cell) || cell.frame.lines != EmptyRect;
        page.right = std::max({page.right, contentOf(cell).right, hasBorder ? cell.frame.labelled.right : 0});
        page.bottom += cell.measures.height;
    }
}

CellSheet::CellSheet(cellRecord& cell)
{
    LayoutCell(cell);
    const NRect content = cell.frame.content;
    place(cell, {-content.left, -content.top});
    page = {0, 0, cell.measures.contentWidth, cell.measures.contentHeight};
}

void CellSheet::place(cellRecord& cell, NPoint corner)
{
    if (placed.empty())
        baseline = cell.measures.baseline;
    placed.push_back({&cell, corner});
    add(contents, contentOf(cell), corner);
    for (NRect const& element : {contentOf(cell), cell.frame.bracket, cell.frame.header, cell.frame.label})
        add(elements, element, corner);
    if (cell.attached)
        for (NRect const& attached : cell.attached->rects)
            add(elements, attached, corner);
    add(cells, CellBounds(cell), corner);
}

void CellSheet::draw(NGraphics& graphics, NPoint from) const
{
    const PortScope port(graphics);
    for (auto const& [cell, corner] : placed) {
        const NPoint place = {corner.x - from.x, corner.y - from.y};
        if (placed.size() > 1) {
            DrawCellOnPaper(graphics, *cell, place, LargeNRect);
            continue;
        }
        graphics.gsave();
        Transform2D placement;
        placement.translate(FixCoordToPoints(place.x), FixCoordToPoints(place.y));
        graphics.concatTransform(placement);
        CellDraw(graphics, *cell, cell->frame.content);
        graphics.grestore();
    }
}
