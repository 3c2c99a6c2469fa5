// One level of undo for the whole program: it remembers the last change that can be taken back. Who is about
// to change boxes records them first.
#pragma once

#include "Boxes/BoxSlot.h"

class Box;
struct CharacterRange;

enum class UndoType
{
    None = 0,
    Impossible = 2, // the change was too large to be kept
    CutBoxes = 42,
    CopyBoxes, // leaves the boxes as they are: there is nothing to take back in them
    PasteBoxes,
    ClearBoxes,
    Typing, // and every editing action: they join into one run
    EndTyping,
    ReplaceBoxes,
    GraphicsEdit
};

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

// Records the boxes before a change. Typing goes on with the run that is open in the same place.
void SetBoxUndo(UndoableBoxes& place, UndoType type);
void ClearUndo();
// Whether the last recorded change can be taken back.
bool CanUndo();
// Takes it back and forgets it: there is no redo.
void DoUndo();
