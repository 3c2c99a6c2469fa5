// Undo for text: a step keeps what it has replaced.
#pragma once

#include "Editing/Undo.h"
#include "Text/Editing/TextSelection.h"

class StyledText;

// Who holds a text that is edited.
class UndoableText
{
public:
    virtual StyledText& undoableText() = 0;
    virtual TextSelection undoableSelection() const = 0;
    // Takes the text in the place of that range by StyledText::exchange, and selects.
    virtual void exchangeText(int start, int end, StyledText& text, TextSelection const& selection) = 0;

protected:
    ~UndoableText() = default;
};

// Finds it when a step is taken back; null when it has gone.
using TextFinder = std::function<UndoableText*()>;

std::unique_ptr<UndoStep> RecordText(TextFinder find);
