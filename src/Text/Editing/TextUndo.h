// Undo for text: a step keeps a copy of it.
#pragma once

#include "Editing/Undo.h"
#include "Text/Editing/TextSelection.h"

class VXRec;

// Who holds a text that is edited.
class UndoableText
{
public:
    virtual VXRec const& undoableText() const = 0;
    virtual TextSelection undoableSelection() const = 0;
    // Takes the text in the place of its own, gives that back, and selects.
    virtual void exchangeText(VXRec& text, TextSelection const& selection) = 0;

protected:
    ~UndoableText() = default;
};

// Finds it when a step is taken back; null when it has gone.
using TextFinder = std::function<UndoableText*()>;

std::unique_ptr<UndoStep> RecordText(TextFinder find);
