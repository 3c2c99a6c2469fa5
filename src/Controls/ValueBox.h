// Shows a value that the program keeps: a counter of the notebook (CounterBox), one of its own values
// (ValueBox), or an option (OptionValueBox). The content is made anew whenever the box is laid out with
// another value.
//
// The value is that of the cell around, unless a second argument names another one: its tag, or {file, tag,
// index} for one of several in another notebook.
#pragma once

#include "Boxes/BoxKinds.h"
#include "Boxes/BoxOptionPlaces.h"

class BoxArguments;
class EvaluationContext;
struct OptionEvaluation;

class ValueBox final : public ConcreteBox<ValueBox, IsolationBox>
{
public:
    using ConcreteBox::ConcreteBox;

    // The content comes with the value.
    static BoxSlot create(std::span<BoxSlot> children, BoxOptionsRef optionValues);
    static BoxSlot read(BoxArguments& arguments);

    // As it was last laid out.
    std::u16string_view characters() const override { return child()->characters(); }
    LexicalClass const* getLexicalClass() const override { return TypesetBox::getLexicalClass(); }

    void format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info) override;
    CellStyle* childStyle(CellStyle* style, int index, FormatPass* info) const override;

    // The kernel gets only the name.
    void writeUnnumberedToLink(SYLink* link, BoxLinkWriting const& info) const override;
    bool writeToTextStream(TextStream* stream, BoxTextWriting const& info) const override;
    std::span<BoxSlot const> writtenChildren() const override { return {}; }
    std::vector<ExprRef> writtenArguments() const override;

private:
    // All three types have the same ones.
    using Option = ValueBoxOption;
    OptionValue const& option(Option::Place which) const { return *optionValues()->indexedOption(which); }
    bool isGiven(Option::Place which) const;
    ExprRef value(FormatPass const& info);
    ExprRef namedValue(EvaluationContext& context, OptionEvaluation const& settings) const;

    ExprRef shownValue;
};

using CounterBox = ValueBox;
using OptionValueBox = ValueBox;
