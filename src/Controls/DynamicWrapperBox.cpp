#include "Controls/DynamicWrapperBox.h"

#include "Boxes/Reading/BoxReader.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Options/CommandNumbers.h"

static_assert(int(DynamicWrapperBoxOption::SingleEvaluation) == DynamicBoxOption::SingleEvaluation);

DynamicWrapperBox::DynamicWrapperBox(BoxTypeNumber number, BoxOptionsRef optionValues)
    : ConcreteBox(number, std::move(optionValues))
{
    isPlaceholderShown = false;
}

BoxSlot DynamicWrapperBox::read(BoxArguments& arguments)
{
    arguments.require(2);
    BoxSlot content = arguments.readBox();
    const ExprRef expression = arguments.readExpr();
    auto box = std::make_unique<DynamicWrapperBox>(arguments.type().number, arguments.readOptions());
    box->setChild(0, std::move(content));
    box->giveValue(OwnValue, CommandOrOption::FEFullFormPreserveDynamics,
                   MakeFunctionExpr(Symbol::Dynamic, expression).get());
    box->recomputeMarks();
    return box;
}

std::vector<ExprRef> DynamicWrapperBox::writtenArguments() const
{
    return {ExprRef(value()->written()->part(1))};
}

// Its content is written anyhow.
void DynamicWrapperBox::keepShownValue()
{
    if (isGiven(Option::CachedValue))
        setOption(Option::CachedValue, nullptr);
}
