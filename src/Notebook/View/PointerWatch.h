// What lies under the mouse in a view of cells: it gives the mouse its cursor and the status area a text, and
// shows a tooltip once the mouse has rested.
#pragma once

#include "Foundation/System/MainLoop.h"
#include "Notebook/View/Tooltip.h"

#include <functional>
#include <string>

class PointerWatch
{
public:
    // Whether there is room to show it.
    using StatusListener = std::function<bool(std::u16string_view text)>;
    PointerWatch(Notebook& notebook, StatusListener showStatus);

    // Null beside all cells. The first place is in the cell, the second one on the desktop.
    void moveTo(Cell* cell, Point inCell, Point onDesktop);
    // The mouse has left, or the user does something else.
    void end();

private:
    void showStatusText(std::u16string text);
    bool followWithTooltip();
    void watchTooltip(ExprRef const& next, double delay);
    void showTooltip();

    StatusListener const showStatus;
    Tooltip tooltip;
    std::unique_ptr<MainLoop::Timer> timer;
    std::u16string status;
    ExprRef address; // in a status that has no room
    // What the tooltip shows, or will show.
    ExprRef content;
    LiveRef<Cell> around;
    Point place;
};
