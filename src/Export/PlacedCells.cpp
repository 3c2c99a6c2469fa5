#include "Export/PlacedCells.h"

#include "Cells/InlinePlacement.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Pictures/PictureContent.h"
#include "Drawing/CurrentGraphics.h"
#include "Notebook/CellList.h"
#include "Notebook/CommandProgress.h"
#include "Notebook/View/CellDrawing.h"

#include <algorithm>

namespace {

constexpr FixCoord LeastWidth = 12 * FixCoordsPerPoint;

void add(Rect& all, Rect area, Point corner = {})
{
    if (area.isEmpty())
        return;
    OffsetRect(area, corner.x, corner.y);
    all.unionWith(area);
}

Rect contentOf(Cell const& cell)
{
    const Rect content = cell.frame.content;
    return {content.left, content.top,
            content.left + (cell.measures.contentWidth > 0 ? cell.measures.contentWidth : LeastWidth),
            content.top + cell.measures.contentHeight};
}

}

PlacedCells::PlacedCells(CellList const& list, bool showsBrackets) : showsBrackets(showsBrackets)
{
    const bool isAlone = list.size() == 1;
    FixCoord top = 0;
    CommandProgress progress(std::size_t(list.size()));
    for (Cell& cell : list) {
        if (!progress.goesOn()) {
            placed.clear();
            return;
        }
        if (cell.isHidden)
            continue;
        ValidateCell(cell);
        AwaitPictures(cell);
        place(cell, isAlone ? Point{-cell.frame.content.left, -cell.frame.content.top} : Point{0, top});
        top += cell.measures.height;
    }
    if (!isAlone)
        contents = elements;
}

PlacedCells::PlacedCells(Cell& cell, bool showsBrackets) : showsBrackets(showsBrackets)
{
    LayoutCell(cell);
    place(cell, {-cell.frame.content.left, -cell.frame.content.top});
}

Rect PlacedCells::elementsOf(Cell const& cell) const
{
    Rect all = contentOf(cell);
    for (Rect const& element : {cell.frame.header, cell.frame.label})
        add(all, element);
    const bool hasFrame = CellHasOwnBackground(cell) || cell.frame.lines != EmptyRect;
    if (hasFrame || cell.attached)
        add(all, cell.frame.labelled);
    if (cell.attached)
        for (Rect const& attached : cell.attached->rects)
            add(all, attached);
    Rect bracket = cell.frame.bracket;
    if (!showsBrackets || bracket.isEmpty())
        return all;
    bracket.top -= FixCoordsPerPoint;
    bracket.right = std::max(bracket.right, CellBounds(cell).right);
    bracket.bottom += 2 * FixCoordsPerPoint;
    add(all, bracket);
    return all;
}

void PlacedCells::place(Cell& cell, Point corner)
{
    if (placed.empty())
        baseline = cell.measures.baseline;
    placed.push_back({&cell, corner});
    add(contents, contentOf(cell), corner);
    add(elements, elementsOf(cell), corner);
    add(cells, CellBounds(cell), corner);
}

void PlacedCells::draw(Graphics& graphics, Rect const& area) const
{
    const GraphicsScope port(graphics);
    const Rect shown = {0, 0, area.width(), area.height()};
    CommandProgress progress(placed.size());
    for (auto const& [cell, corner] : placed) {
        if (!progress.goesOn())
            return;
        const Point place = {corner.x - area.left, corner.y - area.top};
        DrawCellOnPaper(graphics, *cell, place, shown);
        if (showsBrackets)
            DrawBracketsOnPaper(graphics, *cell, place);
    }
}
