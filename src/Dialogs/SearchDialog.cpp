#include "Dialogs/SearchDialog.h"

#include "Drawing/Screens.h"
#include "Notebook/Input/CaretPlace.h"
#include "Notebook/Notebook.h"
#include "Platform/Commands.h"

LiveRef<Notebook> SearchDialog::frontNotebook()
{
    DesktopWindow* const window = GetCommandRules().documentWindow();
    return window ? window->notebook() : nullptr;
}

// Above what is selected, or below it where there is no room.
void SearchDialog::showSelection(Notebook& notebook)
{
    constexpr FixCoord distance = 40 * FixCoordsPerPoint; // with room for the title bar
    if (!notebook.display)
        return;
    notebook.display->scrollToSelection();
    const std::optional<Rect> selected = SelectionOnDesktop(notebook);
    const Rect own = frameBounds();
    Rect common;
    if (!selected || !IntersectRects(*selected, own, common))
        return;
    const FixCoord above = selected->top - distance - own.height();
    moveTo({own.left, above > distance ? above : selected->bottom + distance});
    KeepWindowOnScreen(this); // with its buttons, also where it is too high for either place
}
