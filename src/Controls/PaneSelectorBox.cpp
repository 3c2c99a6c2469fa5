#include "Controls/PaneSelectorBox.h"

#include "Boxes/Reading/BoxReader.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/TextResourceNames.h"
#include "Options/CommandNumbers.h"

void MultiviewBox::readValueAndLabel(BoxArguments& arguments, MessageNumber missingValueMessage)
{
    if (arguments.count() == 0)
        BoxArguments::fail(missingValueMessage);
    const ExprRef value = arguments.readExpr();
    if (arguments.count() > 0 && !arguments.isAtRule())
        setLabel(arguments.readExpr().get());
    setOptionValues(arguments.readOptions());
    giveValue(OwnValue, CommandOrOption::FEFullFormNumerical, value.get());
    recomputeMarks();
}

std::vector<ExprRef> MultiviewBox::writtenArguments() const
{
    std::vector<ExprRef> panes;
    for (int i = 0; i < int(entries().size()); ++i)
        panes.push_back(paneExpression(i));
    std::vector<ExprRef> written = {MakeListExpr(std::span(panes)), ExprRef(value()->written())};
    if (ExprRef label = labelExpression())
        written.push_back(std::move(label));
    return written;
}

BoxSlot PaneSelectorBox::read(BoxArguments& arguments)
{
    arguments.require(1);
    auto selector = std::make_unique<PaneSelectorBox>(arguments.type().number, nullptr);
    const ExprRef panes = arguments.readExpr();
    if (!panes->isList())
        BoxArguments::fail(TextResource::METabViewBoxMissingSpecifierList);
    for (int i = 1; i <= panes->length(); ++i) {
        if (!panes->part(i)->isRule())
            BoxArguments::fail(TextResource::MEPaneSelectorNotRule);
        selector->addEntry(panes->part(i));
    }
    selector->readValueAndLabel(arguments, TextResource::MEPaneSelectorMissingValue);
    return selector;
}
