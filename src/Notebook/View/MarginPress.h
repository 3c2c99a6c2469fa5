// A margin of the selected cells, or how wide their page is, follows the mouse along the ruler. All of it is
// one Undo.
#pragma once

#include "Notebook/View/RulerView.h"

struct MarginDrag
{
    enum Side
    {
        Left,
        Right
    };
    Side side;
    RulerMarks marks; // as they were when the button went down
    FixCoord start;   // of the mouse
    bool isForStyle;  // what the notebook says about the cells' styles changes, not the cells
};
void BeginMarginPress(RulerView& ruler, NotebookView& cells, Notebook& notebook, MarginDrag const& drag);
