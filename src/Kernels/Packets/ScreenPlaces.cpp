#include "Kernels/Packets/ScreenPlaces.h"

#include "Drawing/WindowArea.h"
#include "Notebook/Notebook.h"
#include "Notebook/View/NotebookWindow.h"

Rect OnDesktop(Cell const& cell, Rect const& inCell)
{
    NotebookWindow* const window = WindowOf(cell.notebook());
    if (!window)
        return inCell;
    Rect inView = inCell;
    const Point corner = window->view().inCell(cell, {0, 0});
    OffsetRect(inView, -corner.x, -corner.y);
    return window->view().convertRect(ToWindowArea(*window, inView), nullptr);
}
