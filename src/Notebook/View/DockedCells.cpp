#include "Notebook/View/DockedCells.h"

#include "Boxes/EvaluationServices.h"
#include "Cells/CellScope.h"
#include "Cells/InlineCell.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/ReleasedPress.h"
#include "Drawing/GFX.h"
#include "Drawing/NGraphics.h"
#include "Expressions/ParseExpr.h"
#include "Files/ReadCell.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Notebook.h"
#include "Notebook/View/CellDrawing.h"
#include "Notebook/View/CellHit.h"
#include "Options/NoteFont.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/EventUtilities.h"
#include "Platform/MacEvent.h"
#include "Platform/MacWindow.h"
#include "Platform/MousePress.h"
#include "Synaptor/Handles.h"
#include "Synaptor/Synaptor.h"

#include <algorithm>
#include <vector>

namespace {

bool isStyleDefinition(cellRecord const& cell)
{
    return cell.type == CellType::StyleData;
}

// Other windows have them only when they ask for them.
bool wantsDockedCells(Notebook& notebook)
{
    constexpr int normalFrame = 1;
    sCellStyle const* const style = notebook.style();
    return CellStyleSetsOption(notebook.ownStyle(), CellStyleCommand::DockedCells) ||
           (GetCellStyleInt(style, CellStyleCommand::WindowFrame) == normalFrame &&
            GetCellStyleBool(style, CellStyleCommand::WindowClickSelect) &&
            std::ranges::none_of(notebook.cells, isStyleDefinition));
}

CellHandle dockedCell(Notebook& notebook, ExprObject const* expression)
{
    const SYLinkHandle link(SYLoopbackOpen(ExprLinkEnvironment()));
    CellHandle cell =
        expression->putToLink(link.get()) ? ReadCellFromExpression(link.get(), notebook) : CellHandle();
    if (!cell)
        return cell;
    sCellStyle* style = cell->ownStyle();
    style = SetCellStyleBool(style, CellStyleCommand::Deployed, true);
    for (const CellStyleCommand option :
         {CellStyleCommand::ShowCellBracket, CellStyleCommand::CellHorizontalScrolling,
          CellStyleCommand::Evaluatable})
        style = SetCellStyleBool(style, option, false);
    cell->setOwnStyle(style);
    cell->isDocked = true;
    return cell;
}

}

void NoteSetDockedCells(Notebook& notebook)
{
    cellRecord* const edited = notebook.selection.theCell;
    if (edited && OutermostCell(*edited).isDocked)
        NoteDeselect(notebook);
    while (cellRecord* const cell = notebook.dockedCells.first())
        notebook.dockedCells.remove(*cell);
    if (!wantsDockedCells(notebook))
        return;
    const ExprRef value(GetCellStyleExpr(notebook.style(), CellStyleCommand::DockedCells));
    const int count = value->isList() ? value->length() : 1;
    for (int i = 1; i <= count; ++i) {
        CellHandle cell = dockedCell(notebook, value->isList() ? value->part(i) : value.get());
        if (!cell)
            return;
        notebook.dockedCells.insertBehind(std::move(cell));
    }
}

DockedCellsView::DockedCellsView(MacWindow* window, Notebook& notebook) : CellsView(window, {}, notebook)
{}

FixCoord DockedCellsView::wantedHeight()
{
    std::vector<LiveRef<cellRecord>> cells;
    for (cellRecord& cell : notebook.dockedCells)
        cells.emplace_back(cell);
    height = 0;
    for (LiveRef<cellRecord> const& cell : cells) {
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

void DockedCellsView::draw(NGraphics& graphics, NRect const& dirty)
{
    GFXFillBackgroundRect(graphics, dirty, notebook.style()->font->background, notebook.windowFrame());
    for (cellRecord& cell : notebook.dockedCells) {
        LayoutCell(cell);
        NoteDrawCell(graphics, cell, {placeOf(cell)}, dirty);
    }
}

cellRecord* DockedCellsView::cellAt(NPoint point) const
{
    return notebook.dockedCells.atHeight(point.y + scrolled);
}

NPoint DockedCellsView::placeOf(cellRecord const& cell) const
{
    return {0, FixCoord(notebook.dockedCells.topOf(cell)) - scrolled};
}

NPoint DockedCellsView::inCell(cellRecord const& cell, NPoint point) const
{
    return {point.x, point.y - placeOf(cell).y};
}

bool DockedCellsView::handleEvent(MacEvent& event)
{
    if (event.kind == EventKind::MouseWheel) {
        scrollTo(scrolled - wheelMovement(event).y);
        return true;
    }
    const bool isForMenu = event.kind == EventKind::MouseDown && event.button == MouseButton::Secondary;
    return isForMenu || CellsView::handleEvent(event); // no menu is about docked cells
}
