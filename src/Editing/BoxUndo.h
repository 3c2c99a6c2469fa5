// Undo for boxes: a step keeps a copy of the whole tree.
#pragma once

#include "Boxes/BoxSlot.h"
#include "Editing/SelectionSegments.h"
#include "Editing/Undo.h"

class Box;

// Who holds boxes that are edited: a cell, or the editor of a single formula.
class UndoableBoxes
{
public:
    virtual Box const& undoableBoxes() const = 0;
    virtual SelectionSegments undoableSelection() const = 0;
    // Takes the boxes in the place of its own, gives those back, and selects the same there.
    virtual void exchangeBoxes(BoxSlot& boxes, SelectionSegments const& selected) = 0;

protected:
    ~UndoableBoxes() = default;
};

// Finds them when a step is taken back; null when they have gone.
using BoxFinder = std::function<UndoableBoxes*()>;

// What takes the boxes back to what they are now.
std::unique_ptr<UndoStep> RecordBoxes(BoxFinder find);
