#include "Controls/TooltipBox.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/Reading/BoxReader.h"
#include "Options/CommandNumbers.h"

BoxSlot TooltipBox::read(BoxArguments& arguments)
{
    arguments.require(2);
    BoxSlot content = arguments.readBox(arguments.reading().ofContent());
    const ExprRef tooltip = arguments.readExpr();
    return CreateBox(arguments.type().number, {&content, 1},
                     arguments.readOptions()->withArgument(tooltip.get()));
}

ExprRef TooltipBox::tooltip() const
{
    return metaclass()->option(type().argumentOption)->value();
}

double TooltipBox::delay() const
{
    return metaclass()->option(NMenuCommand::TooltipBoxOptionsActionDelay)->doubleValue();
}

bool TooltipBox::isStrippedOnInput() const
{
    return metaclass()->option(NMenuCommand::TooltipBoxOptionsStripOnInput)->boolValue();
}
