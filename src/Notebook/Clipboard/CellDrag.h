// The selection is dragged by the mouse: to another place of its notebook, where it moves, or into other
// notebooks and programs, which get a copy. Points are in the cell's coordinates.
#pragma once

#include "Notebook/Notebook.h"
#include "Platform/Exchange/ExchangedData.h"

// Whether a press there takes hold of what is selected.
bool IsOnDraggableSelection(Notebook& notebook, Cell& cell, Point point);

// What is selected, while it is on its way.
class SelectionDrag
{
public:
    explicit SelectionDrag(Notebook& notebook);
    ~SelectionDrag();
    SelectionDrag(SelectionDrag const&) = delete;
    SelectionDrag& operator=(SelectionDrag const&) = delete;

    // Other programs ask for it when the button is released and all this is over.
    ExchangedData offered() const;
    // Until the button is released.
    void run(DesktopView* view);
};

// Where something dropped would go: into the cell's content or to a gap beside it.
struct DropPlace
{
    LiveRef<Cell> cell; // null in a notebook without any
    NotebookSelection::CellPart part = NotebookSelection::NoPart;
    int position = -1; // in the content; -1 for a gap
    bool isOnContent = false;
    Rect mark; // the caret or bar that shows it
};
DropPlace FindDropPlace(Cell* cell, Point point);
// Other programs delete what they hear is moved.
DropAction ActionOfDrop(Notebook const& notebook, bool isCopying);
// Notebooks and texts bring their cells, unless the user asks for a copy of their names. The answer is what
// became of it: None where the notebook does not take it, or the selection would fall onto itself.
DropAction DropInNotebook(Notebook& notebook, DropPlace const& place, OfferedData const& offered,
                          bool isCopying);
