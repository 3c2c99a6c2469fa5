// The one place where a change of a cell's boxes is committed. Every action that changes content ends here.
#pragma once

#include "Boxes/BoxSlot.h"
#include "Editing/UpdateInfo.h"

class Selection;

// Replaces what is selected by the box, or deletes it without one; lays out, redraws and moves on the screen
// what has changed, and selects from `leftOffset` before the end of the new content to `rightOffset` behind
// it. Undo is recorded before.
void SelectionUpdate(Selection& selection, BoxSlot replacement, int leftOffset = 0, int rightOffset = 0,
                     bool redraws = true, bool checksDeletable = true, SplitInfo const& split = {});

// Whether it takes in a part of an inline cell that may not be deleted.
bool SelectionTouchesUndeletableInlineCell(Selection const& selection);
