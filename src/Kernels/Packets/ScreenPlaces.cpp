#include "Kernels/Packets/ScreenPlaces.h"

#include "Drawing/WindowArea.h"
#include "Notebook/Notebook.h"
#include "Notebook/View/NotebookWindow.h"

NRect OnDesktop(cellRecord const& cell, NRect const& inCell)
{
    NotebookWindow* const window = WindowOf(cell.notebook());
    if (!window)
        return inCell;
    NRect inView = inCell;
    const NPoint corner = window->view().inCell(cell, {0, 0});
    OffsetNRect(inView, -corner.x, -corner.y);
    return window->view().convertRect(ToWindowArea(*window, inView), nullptr);
}
