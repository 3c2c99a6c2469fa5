#include "Notebook/View/ContextMenus.h"

#include "Boxes/EvaluationServices.h"
#include "Cells/Layout/CellGeometry.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Clipboard/CellDrag.h"
#include "Notebook/Input/CaretPlace.h"
#include "Notebook/Input/NoteClick.h"
#include "Notebook/View/NotebookWindow.h"
#include "Platform/MacEvent.h"

#include <algorithm>

namespace {

ContextMenuFunction showMenu = nullptr;

std::string_view placeOf(cellRecord const& cell, HitPart part)
{
    switch (part) {
    case HitPart::Content:
        return IsGraphicsType(cell.type) ? "Graphics" : "Cell";
    case HitPart::GapAbove:
    case HitPart::GapBelow:
        return "Notebook";
    default:
        return "Bracket";
    }
}

}

void OpenContextMenu(CellsView& view, Notebook& notebook, MacEvent const& event)
{
    const NPoint point = view.pointOf(event);
    const LiveRef<cellRecord> cell = view.cellAt(point);
    const LiveRef<Notebook> open = notebook;
    if (GetEvaluationServices().offerEvent(notebook, cell.get(), event) || !open || !showMenu)
        return;
    std::string_view place = "Notebook";
    if (cell) {
        const NPoint inCell = view.inCell(*cell, point);
        place = placeOf(*cell, CellHitPart(*cell, inCell).part);
        if (!IsOnDraggableSelection(notebook, *cell, inCell))
            NoteClick(notebook, {cell.get(), inCell});
    }
    showMenu(event.window, place, event.location);
}

// On the desktop: below the caret, or at the bracket.
static NPoint placeOfSelection(Notebook& notebook)
{
    if (const std::optional<NRect> selected = SelectionOnDesktop(notebook))
        return {selected->left, selected->bottom};
    auto* const window = dynamic_cast<NotebookWindow*>(notebook.window());
    if (!window || !notebook.selection.theCell)
        return {};
    NotebookView const& view = window->view();
    cellRecord const& cell = OutermostCell(*notebook.selection.theCell);
    NPoint corner = view.placeOf(cell);
    corner.x += cell.frame.bracket.left;
    corner.y = std::clamp(corner.y, 0, view.area().bottom);
    return view.convertPoint(corner, nullptr);
}

void OpenContextMenuAtSelection(Notebook& notebook)
{
    if (!showMenu || notebook.selection.type == NoteSelection::None)
        return;
    char const* const place = notebook.selection.content       ? "Cell"
                              : SelectionIsCellRange(notebook) ? "Bracket"
                                                               : "Notebook";
    showMenu(notebook.window(), place, placeOfSelection(notebook));
}

void SetContextMenus(ContextMenuFunction function)
{
    showMenu = function;
}
