// The mouse goes down on what a cell begins with.
#pragma once

#include "Notebook/View/NotebookWindow.h"
#include "Platform/MousePress.h"

#include <functional>

namespace test {

// Whether something follows the mouse from there on. That ends after what happens meanwhile.
inline bool pressInCell(NotebookWindow& window, Cell& cell, std::function<void()> const& meanwhile = {})
{
    CellsView& view = window.viewOf(cell);
    const Rect content = cell.frame.content;
    const Point corner = view.placeOf(cell);
    DesktopEvent event(EventKind::MouseDown);
    event.button = MouseButton::Primary;
    event.clickCount = 1;
    event.window = &window;
    event.view = &view;
    event.location = view.convertPoint(
        {corner.x + content.left + 6 * FixCoordsPerPoint, corner.y + (content.top + content.bottom) / 2},
        nullptr);
    static_cast<DesktopView&>(view).handleEvent(event);
    const bool isFollowed = IsMousePressed();
    if (meanwhile)
        meanwhile();
    CancelMousePress();
    return isFollowed;
}

}
