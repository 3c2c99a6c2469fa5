// Clicks in a notebook: what they select, and what follows the mouse until the button is released.
#pragma once

#include "Notebook/NotebookSelection.h"
#include "Notebook/View/CellHit.h"

class DesktopEvent;
class CellsView;

// While the button is down.
class NotebookPress
{
public:
    virtual ~NotebookPress() = default;
    virtual void dragTo(CellsView& view, Point point) = 0;
    virtual void release(CellsView& view, Point point) { dragTo(view, point); }
    // Whether the notebook also follows a mouse that is held beside it.
    virtual bool scrollsSideways() const { return true; }
};

struct CellClick
{
    Cell* cell = nullptr;
    Point point; // in the cell's coordinates
    int clickCount = 1;
    unsigned modifiers = 0;
};
// Shift extends the selection to the click, Command takes single cells to it and from it, Option selects all
// cells that look alike. Null when nothing follows.
std::unique_ptr<NotebookPress> PressInNotebook(Notebook& notebook, CellClick const& click);

// The view's handler of MouseDown. The notebook scrolls while the mouse is held outside.
void BeginNotebookPress(CellsView& view, Notebook& notebook, DesktopEvent const& event);
