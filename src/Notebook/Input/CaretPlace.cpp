#include "Notebook/Input/CaretPlace.h"

#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/InlineCell.h"
#include "Cells/Layout/CellLayout.h"
#include "Drawing/WindowArea.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Notebook.h"
#include "Notebook/View/NotebookWindow.h"

std::optional<Rect> SelectionInView(Notebook& notebook)
{
    NotebookSelection const& selection = notebook.selection;
    NotebookWindow* const window = WindowOf(notebook);
    if (!selection.content || !window)
        return std::nullopt;
    Cell &cell = *selection.anchorCell, &outermost = OutermostCell(cell);
    LayoutCell(outermost);
    Rect area = RectInOutermostCell(cell, CellScope(cell).shown().selectionRect(*selection.content));
    CellsView const& cells = window->viewOf(outermost);
    const Point corner = cells.inCell(outermost, {0, 0});
    OffsetRect(area, -corner.x, -corner.y);
    area = ToWindowArea(*window, area);
    const Rect around = cells.frame(), view = window->view().frame();
    OffsetRect(area, around.left - view.left, around.top - view.top);
    return area;
}

static std::optional<Rect> selectionInWindow(Notebook& notebook)
{
    std::optional<Rect> area = SelectionInView(notebook);
    if (area) {
        const Rect view = static_cast<NotebookWindow*>(notebook.window())->view().frame();
        OffsetRect(*area, view.left, view.top);
    }
    return area;
}

std::optional<Rect> SelectionOnDesktop(Notebook& notebook)
{
    std::optional<Rect> area = selectionInWindow(notebook);
    if (area) {
        const Rect window = notebook.window()->globalContentBounds();
        OffsetRect(*area, window.left, window.top);
    }
    return area;
}

Point PlaceBelowSelection(Notebook& notebook)
{
    const std::optional<Rect> area = selectionInWindow(notebook);
    return area ? Point{area->left, area->bottom} : Point();
}
