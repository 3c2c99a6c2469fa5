#include "Export/CellSheet.h"

#include "Cells/InlineHost.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Pictures/PictureContent.h"
#include "Drawing/Port.h"
#include "Notebook/CellList.h"
#include "Notebook/CommandProgress.h"
#include "Notebook/View/CellDrawing.h"

#include <algorithm>

namespace {

constexpr FixCoord LeastWidth = 12 * FixCoordsPerPoint;

void add(NRect& all, NRect area, NPoint corner = {})
{
    if (area.isEmpty())
        return;
    OffsetNRect(area, corner.x, corner.y);
    all.unionWith(area);
}

NRect contentOf(cellRecord const& cell)
{
    const NRect content = cell.frame.content;
    return {content.left, content.top,
            content.left + (cell.measures.contentWidth > 0 ? cell.measures.contentWidth : LeastWidth),
            content.top + cell.measures.contentHeight};
}

}

CellSheet::CellSheet(CellList const& list, bool showsBrackets) : showsBrackets(showsBrackets)
{
    const bool isAlone = list.size() == 1;
    FixCoord top = 0;
    CommandProgress progress(std::size_t(list.size()));
    for (cellRecord& cell : list) {
        if (!progress.goesOn()) {
            placed.clear();
            return;
        }
        if (cell.isHidden)
            continue;
        ValidateCell(cell);
        AwaitPictures(cell);
        place(cell, isAlone ? NPoint{-cell.frame.content.left, -cell.frame.content.top} : NPoint{0, top});
        top += cell.measures.height;
    }
    if (!isAlone)
        contents = elements;
}

CellSheet::CellSheet(cellRecord& cell, bool showsBrackets) : showsBrackets(showsBrackets)
{
    LayoutCell(cell);
    place(cell, {-cell.frame.content.left, -cell.frame.content.top});
}

NRect CellSheet::elementsOf(cellRecord const& cell) const
{
    NRect all = contentOf(cell);
    for (NRect const& element : {cell.frame.header, cell.frame.label})
        add(all, element);
    const bool hasFrame = CellHasOwnBackground(cell) || cell.frame.lines != EmptyRect;
    if (hasFrame || cell.attached)
        add(all, cell.frame.labelled);
    if (cell.attached)
        for (NRect const& attached : cell.attached->rects)
            add(all, attached);
    NRect bracket = cell.frame.bracket;
    if (!showsBrackets || bracket.isEmpty())
        return all;
    bracket.top -= FixCoordsPerPoint;
    bracket.right = std::max(bracket.right, CellBounds(cell).right);
    bracket.bottom += 2 * FixCoordsPerPoint;
    add(all, bracket);
    return all;
}

void CellSheet::place(cellRecord& cell, NPoint corner)
{
    if (placed.empty())
        baseline = cell.measures.baseline;
    placed.push_back({&cell, corner});
    add(contents, contentOf(cell), corner);
    add(elements, elementsOf(cell), corner);
    add(cells, CellBounds(cell), corner);
}

void CellSheet::draw(NGraphics& graphics, NRect const& area) const
{
    const PortScope port(graphics);
    const NRect shown = {0, 0, area.width(), area.height()};
    CommandProgress progress(placed.size());
    for (auto const& [cell, corner] : placed) {
        if (!progress.goesOn())
            return;
        const NPoint place = {corner.x - area.left, corner.y - area.top};
        DrawCellOnPaper(graphics, *cell, place, shown);
        if (showsBrackets)
            DrawBracketsOnPaper(graphics, *cell, place);
    }
}
