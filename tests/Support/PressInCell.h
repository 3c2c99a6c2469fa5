// The mouse goes down on what a cell begins with.
#pragma once

#include "Notebook/View/NotebookWindow.h"
#include "Platform/MousePress.h"

namespace test {

// Whether something follows the mouse from there on. That ends at once.
inline bool pressInCell(NotebookWindow& window, cellRecord& cell)
{
    CellsView& view = window.viewOf(cell);
    const NRect content = cell.frame.content;
    const NPoint corner = view.placeOf(cell);
    MacEvent event(EventKind::MouseDown);
    event.button = MouseButton::Primary;
    event.clickCount = 1;
    event.window = &window;
    event.view = &view;
    event.location = view.convertPoint(
        {corner.x + content.left + 6 * FixCoordsPerPoint, corner.y + (content.top + content.bottom) / 2},
        nullptr);
    static_cast<MacView&>(view).handleEvent(event);
    const bool isFollowed = IsMousePressed();
    CancelMousePress();
    return isFollowed;
}

}
