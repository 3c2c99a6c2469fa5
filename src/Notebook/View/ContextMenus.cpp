#include "Notebook/View/ContextMenus.h"

#include "Boxes/EvaluationServices.h"
#include "Cells/InlineCell.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Typeset/BoxSelection.h"
#include "Cells/Typeset/GraphicsClicks.h"
#include "Editing/GraphicHandles.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Clipboard/CellDrag.h"
#include "Notebook/Input/CaretPlace.h"
#include "Notebook/Input/NotebookClicks.h"
#include "Notebook/View/NotebookWindow.h"
#include "Platform/DesktopEvent.h"

#include <algorithm>
#include <optional>

namespace {

ContextMenuFunction showMenu = nullptr;

std::string_view placeOfContent(Notebook& notebook)
{
    NotebookSelection& selection = notebook.selection;
    Selection* const boxes = SelectionInBoxes(selection);
    const bool isGraphic = boxes ? boxes->isInsideGraphics() || SelectedGraphic(*boxes)
                                 : selection.anchorCell && IsGraphicsType(selection.anchorCell->type);
    return isGraphic ? "Graphics" : "Cell";
}

std::string_view placeOf(Notebook& notebook, HitPart part)
{
    switch (part) {
    case HitPart::Content:
        return placeOfContent(notebook);
    case HitPart::GapAbove:
    case HitPart::GapBelow:
        return "Notebook";
    default:
        return "Bracket";
    }
}

// As a click does, but what is selected there already stays so.
void selectGraphicAt(Notebook& notebook, Cell& cell, Point point)
{
    Selection const* const boxes = SelectionInBoxes(notebook.selection);
    const std::optional<Selection> before = boxes ? std::optional(*boxes) : std::nullopt;
    PressInContent(notebook, cell, point, 1, false);
    Selection* const now = SelectionInBoxes(notebook.selection);
    const bool wasSelected = before && now && now->root == before->root && before->isRange() &&
                             before->segments.contains(now->left(), now->last());
    if (wasSelected)
        *now = *before;
}

}

void OpenContextMenu(CellsView& view, Notebook& notebook, DesktopEvent const& event)
{
    const Point point = view.pointOf(event);
    const LiveRef<Cell> cell = view.cellAt(point);
    const LiveRef<Notebook> open = notebook;
    if (GetEvaluationServices().offerEvent(notebook, cell.get(), event) || !open || !showMenu)
        return;
    std::string_view place = "Notebook";
    if (cell) {
        const Point inCell = view.inCell(*cell, point);
        const HitPart part = CellHitPart(*cell, inCell).part;
        if (part == HitPart::Content && IsGraphicAt(*cell, inCell))
            selectGraphicAt(notebook, *cell, inCell);
        else if (!IsOnDraggableSelection(notebook, *cell, inCell))
            PressInNotebook(notebook, {cell.get(), inCell});
        place = placeOf(notebook, part);
    }
    showMenu(event.window, place, event.location);
}

// On the desktop: below the caret, or at the bracket.
static Point placeOfSelection(Notebook& notebook)
{
    if (const std::optional<Rect> selected = SelectionOnDesktop(notebook))
        return {selected->left, selected->bottom};
    NotebookWindow* const window = WindowOf(notebook);
    if (!window || !notebook.selection.anchorCell)
        return {};
    NotebookView const& view = window->view();
    Cell const& cell = OutermostCell(*notebook.selection.anchorCell);
    Point corner = view.placeOf(cell);
    corner.x += cell.frame.bracket.left;
    corner.y = std::clamp(corner.y, 0, view.area().bottom);
    return view.convertPoint(corner, nullptr);
}

void OpenContextMenuAtSelection(Notebook& notebook)
{
    if (!showMenu || notebook.selection.type == NotebookSelection::None)
        return;
    const std::string_view place = notebook.selection.content       ? placeOfContent(notebook)
                                   : SelectionIsCellRange(notebook) ? "Bracket"
                                                                    : "Notebook";
    showMenu(notebook.window(), place, placeOfSelection(notebook));
}

void SetContextMenus(ContextMenuFunction function)
{
    showMenu = function;
}
