// Shows one of several panes, which can be edited where it stands.
#pragma once

#include "Controls/MultiValuedControlBox.h"

// Controls whose expression names the panes first and the value behind them.
class MultiviewBox : public MultiValuedControlBox
{
public:
    using MultiValuedControlBox::MultiValuedControlBox;

    std::vector<ExprRef> writtenArguments() const override;
    bool takesAnswers() const override { return false; } // they show something else

protected:
    // Behind the panes.
    void readValueAndLabel(BoxArguments& arguments, MessageNumber missingValueMessage);
    virtual ExprRef paneExpression(int index) const { return entryExpression(index); }
    FloatPoint automaticAlignment() const override { return {-1, 1}; }
};

class PaneSelectorBox final : public ConcreteBox<PaneSelectorBox, MultiviewBox>
{
public:
    using ConcreteBox::ConcreteBox;

    static BoxSlot read(BoxArguments& arguments);

    bool isOperable() const override { return false; }

protected:
    ButtonKind frameKind() const override { return ButtonKind::None; }
};
