// What it holds has a note that shows while the pointer rests on it.
#pragma once

#include "Boxes/Reading/BoxReader.h"
#include "Boxes/Wrappers/TransparentBox.h"

class TooltipBox final : public ConcreteBox<TooltipBox, TransparentBox>
{
public:
    using ConcreteBox::ConcreteBox;

    static BoxSlot read(BoxArguments& arguments);

    ExprRef tooltip() const;
    // In seconds; below 0 for the desktop's own.
    double delay() const;
    bool isStrippedOnInput() const override;
};
