#include "Notebook/View/ContextMenus.h"

#include "Boxes/EvaluationServices.h"
#include "Notebook/Clipboard/CellDrag.h"
#include "Notebook/Input/NoteClick.h"
#include "Notebook/View/NotebookView.h"
#include "Platform/MacEvent.h"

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

void OpenContextMenu(NotebookView& view, Notebook& notebook, MacEvent const& event)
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

void SetContextMenus(ContextMenuFunction function)
{
    showMenu = function;
}
