#include "Boxes/Reading/BoxOptionReader.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/Reading/BoxReader.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/ErrorScopes.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/Links/LinkProbes.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/TextResourceNames.h"
#include "Options/CommandNumbers.h"
#include "Options/EvaluationContext.h"
#include "Options/OptionRule.h"
#include "Options/Styles/StyleRules.h"
#include "Synaptor/Handles.h"

#include <vector>

namespace {

class OptionRuleReader : private ErrorReceiver
{
public:
    OptionRuleReader(BoxType const& type, SYLink* link, UnknownOptionReader* unknown)
        : type(type), link(link), unknown(unknown)
    {}

    void read(int count)
    {
        // Rules may stand in lists within lists.
        for (int left = count, length; left > 0 && !SYError(link); --left)
            if (SYTestHead(link, "List", &length))
                left += length;
            else
                readRule();
    }
    BoxOptionsRef lay(BoxOptions const* base);

private:
    void readRule()
    {
        const SYScopedMark start(link);
        try {
            takeRule(start);
        } catch (ParseError const& error) {
            keepRule(start, error.message);
        }
    }
    void takeRule(SYScopedMark const& start);
    void receiveError(ErrorMessage const& message) override { errors.push_back(message); }
    void keepRule(SYScopedMark const& start, ErrorMessage const& message);

    BoxType const& type;
    SYLink* const link;
    UnknownOptionReader* const unknown;
    OptionRuleArray rules;
    std::vector<ExprRef> badRules;
    ErrorList errors;
};

void OptionRuleReader::takeRule(SYScopedMark const& start)
{
    SYLentText head, name;
    int count = 0;
    if (!SYGetFunction(link, head.receive(link), &count) || count != 2)
        BoxArguments::fail(TextResource::MEillegalOptionNotARule, type.name);
    const bool isDelayed = head == "RuleDelayed";
    if (!isDelayed && !(head == "Rule"))
        BoxArguments::fail(TextResource::MEillegalOptionBadHead, head.get(), type.name);
    if (!SYGetString(link, name.receive(link)))
        BoxArguments::fail(TextResource::MEillegalOptionLHSIsNotToken, type.name);
    const CommandOrOption option = BoxOptionCommand(type, name.get());
    if (option == CommandOrOption::None) {
        start.seek();
        if (unknown && unknown->acceptUnknownOptionRule(link))
            return;
        BoxArguments::fail(TextResource::MEIllegalOptionName, name.get(), type.name);
    }
    ExprRef value = ReadExprFromLink(link);
    if (!value)
        BoxArguments::fail(TextResource::MEillegalOptionBadRHS, name.get(), type.name);
    rules.push({option, isDelayed, std::move(value)});
}

void OptionRuleReader::keepRule(SYScopedMark const& start, ErrorMessage const& message)
{
    errors.push_back(message);
    SYClearError(link);
    start.seek();
    if (ExprRef rule = ReadExprFromLink(link)) {
        badRules.push_back(std::move(rule));
        return;
    }
    SYClearError(link);
    start.seek();
    SkipExpressions(link, 1);
}

BoxOptionsRef OptionRuleReader::lay(BoxOptions const* base)
{
    BoxOptionsRef options(base);
    if (rules.getSize() > 0) {
        const ErrorScope scope(this);
        EvaluationContext context;
        OptionRuleArray refused;
        options = base->shared()->optionsFromRules(context, base, rules, &refused);
        for (OptionRule const& rule : refused)
            badRules.push_back(MakeFunctionExpr(rule.isDelayed ? Symbol::RuleDelayed : Symbol::Rule,
                                                MakeSymbolExpr(CommandOwnName(rule.command)), rule.value));
    }
    if (badRules.empty())
        return options;
    ExprRef kept = MakeListExpr(std::span(badRules));
    kept = errors.empty() ? MakeListExpr(kept) : MakeListExpr(kept, ErrorListToExpr(errors));
    return options->withExtraOptions(kept.get());
}

}

BoxOptionsRef ReadBoxOptionsFromLink(BoxOptions const* base, SYLink* link, int count,
                                     UnknownOptionReader* unknown)
{
    if (count <= 0)
        return BoxOptionsRef(base);
    OptionRuleReader reader(BoxTypes[std::size_t(base->shared()->typeNumber)], link, unknown);
    reader.read(count);
    return reader.lay(base);
}

CommandOrOption BoxOptionCommand(BoxType const& type, char const* name)
{
    return type.firstOption == CommandOrOption::None
               ? CommandOrOption::None
               : OptionNumberFromName(name, CommandGroup(type.firstOption));
}

BoxOptionsRef ReadStyleBoxArguments(SYLink* link, int count, CellStyle*& options)
{
    BoxOptionsRef optionValues(DefaultOptionsOf(BoxTypeNumber::StyleBox));
    if (count > 0 && SYGetType(link) == SYTypeString) {
        --count;
        if (ExprRef name = ReadExprFromLink(link)) {
            EvaluationContext context;
            const OptionRule rule{BoxTypeOf(BoxTypeNumber::StyleBox).firstOption, false, std::move(name)};
            optionValues = optionValues->shared()->optionsFromRules(context, optionValues.get(), {&rule, 1});
        }
    }
    options = count > 0 ? ReadCellStyleFromLink(link, count, nullptr) : nullptr;
    return optionValues;
}
