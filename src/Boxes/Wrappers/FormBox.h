// Says in which form its content is written, TraditionalForm for one. The style sheet's style of that name
// applies to it, and the kernel reads it so.
#pragma once

#include "Boxes/Wrappers/TransparentBox.h"

class BoxArguments;

class FormBox final : public ConcreteBox<FormBox, TransparentBox>
{
public:
    using ConcreteBox::ConcreteBox;

    // InputForm needs no box: the content stands for itself.
    static BoxSlot create(std::span<BoxSlot> children, BoxOptionsRef optionValues);
    static BoxSlot read(BoxArguments& arguments);

    // Interned.
    char const* form() const;

    CellStyle* ownStyle(CellStyle* style, FormatPass* info) override;

    std::vector<ExprRef> writtenArguments() const override;
    void writeUnnumberedToLink(SYLink* link, BoxLinkWriting const& info) const override;
    bool writeToTextStream(TextStream* stream, BoxTextWriting const& info) const override;
};

// Null is StandardForm.
BoxSlot MakeFormBox(BoxSlot content, char const* form, CellStyle* style = nullptr);
// How the name of a form is written: as a symbol, when it is one's name.
ExprRef FormNameExpression(char const* name);
// The form that a form box names; null for Automatic and for every other box.
char const* FormBoxForm(Box const& box);
// Whether it is a form box without options, so that the cell around it can say all that it says.
bool IsPlainFormBox(Box const& box);
