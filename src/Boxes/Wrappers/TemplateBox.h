// A display that is made from arguments: the option Wrapper is a function that makes boxes of them. Each
// argument stands there in a slot, where it is edited; all else in the display is fixed. What is written are
// the arguments and the name of the template, never the display.
#pragma once

#include "Boxes/BoxOptionCounts.h"
#include "Boxes/Wrappers/TransparentBox.h"

#include <vector>

class BoxArguments;
class TemplateArgBox;

class TemplateBoxOptions final
    : public ConcreteBoxOptions<TemplateBoxOptions, OptionCountOf(BoxTypeNumber::TemplateBox)>
{
public:
    using ConcreteBoxOptions::ConcreteBoxOptions;

    void computeLocalValues() override;
    bool isWrapperType() const override { return !syntaxClass; }

    ExprObject const* tag = nullptr;
    ExprObject const* wrapper = nullptr;
    LexicalClass const* syntaxClass = nullptr;
};

class TemplateBox final : public ConcreteBox<TemplateBox, TransparentBox>
{
public:
    using OwnOptions = TemplateBoxOptions;
    using ConcreteBox::ConcreteBox;

    static BoxSlot read(BoxArguments& arguments);

    void format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info) override;
    char const* tagName() const override;
    CellStyle* childStyle(CellStyle* style, int index, FormatPass* info) const override;
    LexicalClass const* getLexicalClass() const override;

    // What is typed in a slot becomes the argument, wherever the display shows it.
    bool replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                 EditReport* update) override;

    std::span<BoxSlot const> writtenChildren() const override { return {}; }
    std::vector<ExprRef> writtenArguments() const override;

private:
    struct PlacedSlot
    {
        TemplateArgBox* box;
        int position; // in this box
    };

    TemplateBoxOptions const& options() const
    {
        return static_cast<TemplateBoxOptions const&>(*optionValues());
    }
    void makeDisplay(int offset, FormatPass& info);
    BoxSlot displayOfArguments(BoxContext context) const;
    std::vector<PlacedSlot> ownSlots();
    void takeOverEdit(TemplateArgBox const* edited, CharacterRange& selected);

    std::vector<ExprRef> arguments;
    ExprRef wrapperInUse; // the display was made with it
};

// A slot of a template's display. Outside of any template it is a plain wrapper.
class TemplateArgBox final : public ConcreteBox<TemplateArgBox, TransparentBox>
{
public:
    using ConcreteBox::ConcreteBox;

    static BoxSlot read(BoxArguments& arguments);

    // Of the argument; -1 for none.
    int index() const { return argumentIndex; }
    // The template that the argument belongs to. One that got the slot as its own argument is not it.
    TemplateBox* owner() const;

    CellStyle* childStyle(CellStyle* style, int index, FormatPass* info) const override;

    std::vector<ExprRef> writtenArguments() const override;
    void writeUnnumberedToLink(SYLink* link, BoxLinkWriting const& info) const override;
    bool writeToTextStream(TextStream* stream, BoxTextWriting const& info) const override;

private:
    int argumentIndex = -1;
};
