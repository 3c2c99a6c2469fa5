#include "Notebook/Input/CaretPlace.h"

#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/InlineCell.h"
#include "Cells/Layout/CellLayout.h"
#include "Drawing/WindowArea.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Notebook.h"
#include "Notebook/View/NotebookWindow.h"

std::optional<NRect> SelectionInView(Notebook& notebook)
{
    NoteSelection const& selection = notebook.selection;
    NotebookWindow* const window = WindowOf(notebook);
    if (!selection.content || !window)
        return std::nullopt;
    cellRecord &cell = *selection.theCell, &outermost = OutermostCell(cell);
    LayoutCell(outermost);
    NRect area = RectInOutermostCell(cell, CellScope(cell).shown().selectionRect(*selection.content));
    CellsView const& cells = window->viewOf(outermost);
    const NPoint corner = cells.inCell(outermost, {0, 0});
    OffsetNRect(area, -corner.x, -corner.y);
    area = ToWindowArea(*window, area);
    const NRect around = cells.frame(), view = window->view().frame();
    OffsetNRect(area, around.left - view.left, around.top - view.top);
    return area;
}

static std::optional<NRect> selectionInWindow(Notebook& notebook)
{
    std::optional<NRect> area = SelectionInView(notebook);
    if (area) {
        const NRect view = static_cast<NotebookWindow*>(notebook.window())->view().frame();
        OffsetNRect(*area, view.left, view.top);
    }
    return area;
}

std::optional<NRect> SelectionOnDesktop(Notebook& notebook)
{
    std::optional<NRect> area = selectionInWindow(notebook);
    if (area) {
        const NRect window = notebook.window()->globalContentBounds();
        OffsetNRect(*area, window.left, window.top);
    }
    return area;
}

NPoint PlaceBelowSelection(Notebook& notebook)
{
    const std::optional<NRect> area = selectionInWindow(notebook);
    return area ? NPoint{area->left, area->bottom} : NPoint();
}
