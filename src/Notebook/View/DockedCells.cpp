#include "Notebook/View/DockedCells.h"

#include "Boxes/EvaluationServices.h"
#include "Cells/CellScope.h"
#include "Cells/InlineCell.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/ReleasedPress.h"
#include "Drawing/DrawingCalls.h"
#include "Drawing/Graphics.h"
#include "Expressions/ParseExpr.h"
#include "Files/ReadCell.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Notebook.h"
#include "Notebook/View/CellDrawing.h"
#include "Notebook/View/CellHit.h"
#include "Options/Font.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/DesktopEvent.h"
#include "Platform/DesktopWindow.h"
#include "Platform/EventUtilities.h"
#include "Platform/MousePress.h"
#include "Synaptor/Handles.h"
#include "Synaptor/Synaptor.h"

#include <algorithm>
#include <vector>

namespace {

bool isStyleDefinition(Cell const& cell)
{
    return cell.type == CellType::StyleData;
}

// Other windows have them only when they ask for them.
bool wantsDockedCells(Notebook& notebook)
{
    CellStyle const* const style = notebook.style();
    return CellStyleSetsOption(notebook.ownStyle(), StyleOption::DockedCells) ||
           (notebook.windowFrame() == WindowFrame::Normal &&
            GetCellStyleBool(style, StyleOption::WindowClickSelect) &&
            std::ranges::none_of(notebook.cells, isStyleDefinition));
}

CellOwner dockedCell(Notebook& notebook, ExprObject const* expression)
{
    const SYLinkHandle link(SYLoopbackOpen(ExprLinkEnvironment()));
    CellOwner cell =
        expression->putToLink(link.get()) ? ReadCellFromExpression(link.get(), notebook) : CellOwner();
    if (!cell)
        return cell;
    CellStyle* style = cell->ownStyle();
    style = SetCellStyleBool(style, StyleOption::Deployed, true);
    for (const StyleOption option :
         {StyleOption::ShowCellBracket, StyleOption::CellHorizontalScrolling, StyleOption::Evaluatable})
        style = SetCellStyleBool(style, option, false);
    cell->setOwnStyle(style);
    cell->isDocked = true;
    return cell;
}

}

void UpdateDockedCells(Notebook& notebook)
{
    Cell* const edited = notebook.selection.anchorCell;
    if (edited && OutermostCell(*edited).isDocked)
        DeselectAll(notebook);
    while (Cell* const cell = notebook.dockedCells.first())
        notebook.dockedCells.remove(*cell);
    if (!wantsDockedCells(notebook))
        return;
    const ExprRef value(GetCellStyleExpr(notebook.style(), StyleOption::DockedCells));
    const int count = value->isList() ? value->length() : 1;
    for (int i = 1; i <= count; ++i) {
        CellOwner cell = dockedCell(notebook, value->isList() ? value->part(i) : value.get());
        if (!cell)
            return;
        notebook.dockedCells.insertBehind(std::move(cell));
    }
}

DockedCellsView::DockedCellsView(DesktopWindow* window, Notebook& notebook) : CellsView(window, {}, notebook)
{}

FixCoord DockedCellsView::wantedHeight()
{
    std::vector<LiveRef<Cell>> cells;
    for (Cell& cell : notebook.dockedCells)
        cells.emplace_back(cell);
    height = 0;
    for (LiveRef<Cell> const& cell : cells) {
        if (cell && !IsCellValid(*cell)) {
            ValidateCell(cell);
            invalidate();
        }
        if (cell)
            height += cell->measures.height;
    }
    scrollTo(scrolled);
    return height;
}

void DockedCellsView::scrollTo(FixCoord top)
{
    top = std::clamp(top, 0, std::max(height - area().height(), 0));
    if (std::exchange(scrolled, top) != top)
        invalidate();
}

void DockedCellsView::draw(Graphics& graphics, Rect const& dirty)
{
    PaintBackgroundRect(graphics, dirty, notebook.style()->font->background, notebook.windowFrame());
    for (Cell& cell : notebook.dockedCells) {
        LayoutCell(cell);
        DrawCell(graphics, cell, {placeOf(cell)}, dirty);
    }
}

Cell* DockedCellsView::cellAt(Point point) const
{
    return notebook.dockedCells.atHeight(point.y + scrolled);
}

Point DockedCellsView::placeOf(Cell const& cell) const
{
    return {0, FixCoord(notebook.dockedCells.topOf(cell)) - scrolled};
}

Point DockedCellsView::inCell(Cell const& cell, Point point) const
{
    return {point.x, point.y - placeOf(cell).y};
}

bool DockedCellsView::handleEvent(DesktopEvent& event)
{
    if (event.kind == EventKind::MouseWheel) {
        scrollTo(scrolled - wheelMovement(event).y);
        return true;
    }
    const bool isForMenu = event.kind == EventKind::MouseDown && event.button == MouseButton::Secondary;
    return isForMenu || CellsView::handleEvent(event); // no menu is about docked cells
}
