// The one place where a change of a cell's boxes is committed. Every action that changes content ends here.
#pragma once

#include "Boxes/BoxSlot.h"
#include "Editing/EditReport.h"

class Selection;

// Replaces what is selected by the box, or deletes it without one; lays out, redraws and moves on the screen
// what has changed, and selects from `leftOffset` before the end of the new content to `rightOffset` behind
// it. Undo is recorded before. False when nothing has changed.
bool ReplaceSelectionOnScreen(Selection& selection, BoxSlot replacement, int leftOffset = 0,
                              int rightOffset = 0, bool checksDeletable = true,
                              SplitOptions const& split = {});

// What must happen on the screen after a change of the boxes.
struct ChangedArea
{
    Rect rect;               // to be drawn again; empty when nothing has changed
    FixCoord dx = 0, dy = 0; // what lies to the right of it and below has moved by this
};
// The same change without the screen: the tree is laid out and the selection stands where it belongs.
ChangedArea ReplaceSelection(Selection& selection, BoxSlot replacement, int leftOffset = 0,
                             int rightOffset = 0, SplitOptions const& split = {});

// Whether it takes in only one of two quotes that a string does not show. Nobody can change that.
bool SelectionCutsHiddenString(Selection const& selection);
// Whether it takes in a part of an inline cell that may not be deleted.
bool SelectionTouchesUndeletableInlineCell(Selection const& selection);
