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
    static BoxSlot create(std::span<BoxSlot> children, BoxMetaclassRef metaclass);
    static BoxSlot read(BoxArguments& arguments);

    // As it was last laid out.
    std::u16string_view characters() const override { return child()->characters(); }
    LexicalInfo const* getLexInfo() const override { return QuorEditBox::getLexInfo(); }

    void format(BoxSlot& slot, sCellStyle* style, int offset, FormatInfo* info) override;
    sCellStyle* childStyle(sCellStyle* style, int index, FormatInfo* info) const override;

    // The kernel gets only the name.
    void rawWriteToSynaptor(SYLink* link, BoxToSynaptorInfo const& info) const override;
    bool writeToNoteStream(sNoteStream* stream, BoxToNoteStreamInfo const& info) const override;
    std::span<BoxSlot const> writtenChildren() const override { return {}; }
    std::vector<ExprRef> writtenArguments() const override;

private:
    // All three types have the same ones.
    using Option = ValueBoxOption;
    FullFormPlusCache const& option(Option::Place which) const { return *metaclass()->indexedOption(which); }
    bool isGiven(Option::Place which) const;
    ExprRef value(FormatInfo const& info);
    ExprRef namedValue(EvaluationContext& context, OptionEvaluation const& settings) const;

    ExprRef shownValue;
};

using CounterBox = ValueBox;
using OptionValueBox = ValueBox;
