// What is selected in the boxes of a typeset cell.
#pragma once

#include "Cells/ContentSelection.h"
#include "Editing/Selection.h"

struct NotebookSelection;

class BoxSelection final : public ContentSelection
{
public:
    explicit BoxSelection(Selection const& selection) : boxes(selection) {}

    std::unique_ptr<ContentSelection> clone() const override { return std::make_unique<BoxSelection>(boxes); }
    Range range() const override { return {boxes.left(), boxes.last()}; }
    Entry enteredCell() const override;
    void markStylesInUse() const override { boxes.markStylesInUse(); }
    void takeKeys(bool takes) override { boxes.activeHighlight = takes; }

    Selection boxes;
};

// Null when it is no selection in boxes.
Selection* SelectionInBoxes(NotebookSelection& selection);
