// Stands for a fraction or a root that is wider than its line: the same in one row, which can be broken. It
// is written as the formula, which comes back when there is room; an edit in the row makes it the content.
#pragma once

#include "Boxes/RowBox.h"

class LinearFormRow final : public ConcreteBox<LinearFormRow, RowBox>
{
public:
    using ConcreteBox::ConcreteBox;
    LinearFormRow(LinearFormRow const& other);

    // Puts the row in the place of the box, if that has such a form. `position` is that of the box.
    static bool replaceFormula(BoxSlot& slot, FixCoord lineWidth, int position, FormatInfo& info);
    // And back, everywhere in the box. Answers whether there was one.
    static bool restoreFormulas(BoxSlot& slot, int position, FormatInfo& info);

    bool replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                 UpdateInfo* update) override;
    void rawWriteToSynaptor(SYLink* link, BoxToSynaptorInfo const& info) const override;
    bool writeToNoteStream(sNoteStream* stream, BoxToNoteStreamInfo const& info) const override;

private:
    BoxSlot formula; // null once somebody has edited the row
};
