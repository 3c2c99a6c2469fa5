// Boxes with an expression beside them that is evaluated like that of a DynamicBox, but only for its effects.
#pragma once

#include "Controls/DynamicBox.h"

class DynamicWrapperBox final : public ConcreteBox<DynamicWrapperBox, DynamicBox>
{
public:
    DynamicWrapperBox(BoxTypeNumber number, BoxOptionsRef optionValues);

    static BoxSlot read(BoxArguments& arguments);

    std::span<BoxSlot const> writtenChildren() const override { return children(); }
    std::vector<ExprRef> writtenArguments() const override;

protected:
    void update(FormatPass& info) override { refresh(info); }
    void keepShownValue() override;
};
