#include "Controls/TooltipBox.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/Reading/BoxReader.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Options/CommandNumbers.h"

BoxSlot TooltipBox::read(BoxArguments& arguments)
{
    arguments.require(2);
    BoxSlot content = arguments.readBox(arguments.reading().ofContent());
    const ExprRef tooltip = arguments.readExpr();
    return CreateBox(arguments.type().number, {&content, 1},
                     arguments.readOptions()->withArgument(tooltip.get()));
}

// In the style that the box gives its label; a cell has one of its own.
ExprRef TooltipBox::tooltip() const
{
    const ExprRef shown = optionValues()->option(type().argumentOption)->value();
    ExprObject const* const style =
        optionValues()->option(CommandOrOption::TooltipBoxOptionsLabelStyle)->value();
    const bool isStyled = optionValues()->hasOption(CommandOrOption::TooltipBoxOptionsLabelStyle) && style;
    if (!shown || !isStyled || shown->isCallOf(Symbol::Cell))
        return shown;
    std::vector<ExprRef> parts = {
        shown, MakeRuleExpr(MakeSymbolExpr("ShowStringCharacters"), ExprRef(Symbol::False))};
    for (int i = 1; style->isList() && i <= style->length(); ++i)
        parts.emplace_back(style->part(i));
    if (!style->isList())
        parts.emplace_back(style);
    return MakeFunctionExpr("StyleBox", std::span(parts));
}

double TooltipBox::delay() const
{
    return optionValues()->option(CommandOrOption::TooltipBoxOptionsActionDelay)->doubleValue();
}

bool TooltipBox::isStrippedOnInput() const
{
    return optionValues()->option(CommandOrOption::TooltipBoxOptionsStripOnInput)->boolValue();
}
