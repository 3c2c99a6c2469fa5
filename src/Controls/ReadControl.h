// Reads SliderBox[value, range, options…] and all others whose arguments are a value and, if it is there, a
// second one. ControlBox writes them as they were read.
#pragma once

#include "Boxes/Reading/BoxReader.h"
#include "Controls/ControlBox.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/TextResourceNames.h"
#include "Options/CommandNumbers.h"

template <class Control>
BoxSlot ReadControl(BoxArguments& arguments, CommandOrOption kindOfSecond)
{
    arguments.require(1);
    const ExprRef value = arguments.readExpr();
    const ExprRef second = arguments.count() > 0 && !arguments.isAtRule() ? arguments.readExpr() : nullptr;
    auto control = std::make_unique<Control>(arguments.type().number, arguments.readOptions());
    control->giveValue(ControlBox::OwnValue, CommandOrOption::FEFullFormNumerical, value.get());
    if (second && !control->giveValue(ControlBox::SecondValue, kindOfSecond, second.get()))
        BoxArguments::fail(TextResource::MEillegalOptionBadRHS, ExprToString(second.get()),
                           arguments.type().name);
    control->recomputeMarks();
    return control;
}
