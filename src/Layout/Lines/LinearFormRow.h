// Stands for a fraction or a root that is wider than its line: the same in one row, which can be broken. It
// is made of copies and written as the formula, which comes back when there is room. It also comes back for
// an edit within one of its parts, which then happens there; an edit of the signs around them makes the row
// the content.
#pragma once

#include "Boxes/RowBox.h"

#include <vector>

class Selection;

// Characters of the formula, and how much further on their copy stands in the row.
struct CopiedPart
{
    int start, end, shift;
};

class LinearFormRow final : public ConcreteBox<LinearFormRow, RowBox>
{
public:
    using ConcreteBox::ConcreteBox;
    LinearFormRow(LinearFormRow const& other);
    static BoxSlot create(std::span<BoxSlot> boxes, std::vector<CopiedPart> parts);
    static bool isLinearForm(Box const& box);

    // Puts the row in the place of the box, if that has such a form. `position` is that of the box.
    static bool replaceFormula(BoxSlot& slot, FixCoord lineWidth, int position, FormatInfo& info);
    // And back, everywhere in the box. Answers whether there was one.
    static bool restoreFormulas(BoxSlot& slot, int position, Selection* selection);
    // And back where the selection is about to be replaced, as long as it lies in a part.
    static void restoreForEdit(Selection& selection);

    bool replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                 UpdateInfo* update) override;
    void rawWriteToSynaptor(SYLink* link, BoxToSynaptorInfo const& info) const override;
    bool writeToNoteStream(sNoteStream* stream, BoxToNoteStreamInfo const& info) const override;

private:
    static bool restoreInParts(Box& box, int position, Selection* selection);
    // The formula takes the place of the row in the slot, and the selection goes with it.
    static void restore(BoxSlot& slot, int position, Selection* selection);

    BoxSlot formula; // null once somebody has edited the row
    std::vector<CopiedPart> parts;
};
