#include "Notebook/View/NotebookView.h"

#include "Cells/CellContent.h"
#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellLayout.h"
#include "Drawing/GFX.h"
#include "Drawing/NGraphics.h"
#include "Drawing/Port.h"
#include "Foundation/System/MainLoop.h"
#include "Foundation/Transform2D.h"
#include "Notebook/NoteCommands.h"
#include "Notebook/View/CellBrackets.h"
#include "Notebook/View/CellLabels.h"
#include "Options/NoteFont.h"
#include "Platform/KeyEventTranslation.h"
#include "Platform/MacEvent.h"

#include <algorithm>

namespace {

NRect moved(NRect rect, NPoint by)
{
    OffsetNRect(rect, by.x, by.y);
    return rect;
}

}

NotebookView::NotebookView(MacWindow* window, NRect const& frame, Notebook& notebook)
    : MacCustomView(window, frame), notebook(notebook)
{
    notebook.display = this;
    notebook.raiseGeneration();
    update();
}

NotebookView::~NotebookView()
{
    notebook.display = nullptr;
}

void NotebookView::keepTopCell()
{
    if (topCell && topCell->isLinked() && !topCell->isHidden)
        return;
    topCell = notebook.cells.atHeight(0);
    topOffset = 0;
}

void NotebookView::update()
{
    isUpdateDue = false;
    keepTopCell();
    if (!topCell)
        return;
    const FixCoord height = bounds().height();
    FixCoord top = -topOffset;
    bool hasMoved = false;
    for (cellRecord* cell = topCell.get(); cell && top < height; cell = cell->node.next) {
        if (cell->isHidden)
            continue;
        if (!IsCellValid(*cell)) {
            const FixCoord before = cell->measures.height;
            ValidateCell(*cell);
            invalidate(*cell, CellBounds(*cell));
            hasMoved |= cell->measures.height != before;
        }
        top += cell->measures.height;
    }
    if (hasMoved)
        MacView::invalidate();
}

void NotebookView::layoutChanged()
{
    if (std::exchange(isUpdateDue, true))
        return;
    MacView::invalidate();
}

NPoint NotebookView::placeOf(cellRecord const& cell) const
{
    if (!topCell)
        return {};
    const std::int64_t distance = notebook.cells.topOf(cell) - notebook.cells.topOf(*topCell) - topOffset;
    return {0, BoundedFixCoord(distance)};
}

cellRecord* NotebookView::cellAt(NPoint point) const
{
    return topCell ? notebook.cells.atHeight(notebook.cells.topOf(*topCell) + topOffset + point.y) : nullptr;
}

NRect NotebookView::visibleRect(cellRecord const& cell) const
{
    const NPoint place = placeOf(cell);
    return moved(bounds(), {-place.x, -place.y});
}

void NotebookView::invalidate(cellRecord& cell, NRect const& rect)
{
    NRect area = moved(rect, placeOf(cell));
    if (SectNRect(area, bounds(), area))
        MacView::invalidate(area);
}

void NotebookView::scrollBy(FixCoord distance)
{
    if (!topCell)
        return;
    const std::int64_t last =
        std::max<std::int64_t>(notebook.cells.totals().height - bounds().height() / 8, 0);
    const std::int64_t top =
        std::clamp<std::int64_t>(notebook.cells.topOf(*topCell) + topOffset + distance, 0, last);
    topCell = notebook.cells.atHeight(top);
    topOffset = FixCoord(top - notebook.cells.topOf(*topCell));
    update();
    MacView::invalidate();
}

void NotebookView::scrollToSelection()
{
    NoteSelection const& selection = notebook.selection;
    if (!selection.theCell)
        return;
    update();
    NRect rect = CellBounds(*selection.theCell);
    if (selection.content) {
        const CellScope scope(*selection.theCell);
        rect = scope.shown().selectionRect(*selection.content);
    }
    rect = moved(rect, placeOf(*selection.theCell));
    const NRect view = bounds();
    if (rect.bottom > view.bottom)
        scrollBy(std::min(rect.bottom - view.bottom, rect.top));
    else if (rect.top < view.top)
        scrollBy(rect.top - view.top);
}

void NotebookView::draw(NGraphics* graphics, NRect const& dirty)
{
    if (isUpdateDue)
        update();
    const PortScope port(*graphics);
    GFXFillBackgroundRect(graphics, dirty, notebook.resolvedStyle()->font->background, 1);
    for (cellRecord* cell = cellAt({0, dirty.top}); cell; cell = cell->node.next) {
        if (placeOf(*cell).y >= dirty.bottom)
            break;
        if (!cell->isHidden)
            drawCell(*graphics, *cell, dirty);
    }
}

void NotebookView::drawCell(NGraphics& graphics, cellRecord& cell, NRect const& dirty)
{
    const NPoint place = placeOf(cell);
    if (!IsCellValid(cell))
        LayoutCell(cell);
    graphics.gsave();
    Transform2D placement;
    placement.translate(FixCoordToPoints(place.x), FixCoordToPoints(place.y));
    graphics.concatTransform(placement);
    GFXPenNormal(&graphics);
    NoteDrawCellBackgroundAndFrame(cell);
    NRect area = moved(dirty, {-place.x, -place.y});
    if (SectNRect(area, CellContentBounds(cell), area))
        CellDraw(cell, area);
    NoteDrawCellLabel(cell);
    NoteDrawCellBracket(cell);
    NoteDrawGroupBrackets(cell);
    NoteDrawCellSelection(cell);
    graphics.grestore();
}

bool NotebookView::handleEvent(MacEvent& event)
{
    switch (event.kind) {
    case EventKind::ViewBoundsChanged:
        notebook.raiseGeneration();
        return true;
    case EventKind::MouseWheel:
        if (NPoint delta; event.getParameter(EventParameter::ScrollDelta, delta))
            scrollBy(-delta.y);
        return true;
    case EventKind::MouseDown:
    case EventKind::MouseDragged:
    case EventKind::MouseUp:
        return handleMouse(event);
    case EventKind::KeyDown:
    case EventKind::KeyRepeat:
    case EventKind::TextTyped:
        return handleKey(event) || MacCustomView::handleEvent(event);
    default:
        return MacCustomView::handleEvent(event);
    }
}

bool NotebookView::handleMouse(MacEvent const& event)
{
    const NPoint point = convertFromDesktop(event.location);
    if (event.kind != EventKind::MouseDown) {
        cellRecord* const cell = notebook.selection.theCell;
        if (press && cell) {
            const CellScope scope(*cell);
            press->dragTo({point.x - placeOf(*cell).x, point.y - placeOf(*cell).y});
        }
        if (event.kind == EventKind::MouseUp)
            press.reset();
        return true;
    }
    cellRecord* const cell = cellAt(point);
    if (!cell)
        return true;
    const NPoint inCell = {point.x - placeOf(*cell).x, point.y - placeOf(*cell).y};
    press = NoteClick(notebook, *cell, inCell, event.clickCount, event.modifiers & ShiftKey);
    return true;
}

bool NotebookView::handleKey(MacEvent const& event)
{
    if (!NoteKey(notebook, event))
        return false;
    scrollToSelection();
    return true;
}
