// Undo for boxes: a step keeps a copy of the whole tree.
#pragma once

#include "Boxes/BoxSlot.h"
#include "Editing/Undo.h"

class Box;
struct CharacterRange;

// Who holds boxes that are edited: a cell, or the editor of a single formula.
class UndoableBoxes
{
public:
    // What was recorded of it is forgotten.
    virtual ~UndoableBoxes();

    virtual Box const& undoableBoxes() const = 0;
    virtual CharacterRange undoableSelection() const = 0;
    // Takes the boxes in the place of its own, gives those back, and selects the range.
    virtual void exchangeBoxes(BoxSlot& boxes, CharacterRange const& selected) = 0;
};

enum class UndoSize
{
    Any,
    Limited // by the option MaxUndoSize: pictures can be large
};

// What takes the boxes back to what they are now; null when they are too large to be kept.
std::unique_ptr<UndoStep> RecordBoxes(UndoableBoxes& place, UndoSize size = UndoSize::Any);

class BoxUndoScope : public UndoScope
{
public:
    BoxUndoScope(UndoableBoxes& place, UndoType type, UndoSize size = UndoSize::Any);
};
