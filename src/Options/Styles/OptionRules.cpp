#include "Options/Styles/OptionRules.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Resources/VersionTexts.h"

#include <vector>

namespace {

bool isProperty(NMenuCommand option)
{
    return option >= firstCellProperty && option < firstPublicCellStyleCom;
}

NoteCommandData propertyRule(NMenuCommand option)
{
    if (option == NMenuCommand::FrontEndVersion)
        return {option, false, MakeStringExpr(GetFrontEndVersionString())};
    return {option, false, option == NMenuCommand::CellTags ? MakeListExpr() : ExprRef(Symbol::None)};
}

class RuleMaker
{
public:
    RuleMaker(sCellStyle const* style, OptionRulesRequest const& request) : style(style), request(request) {}

    // A rule without a value is not to be written.
    NoteCommandData rule(NMenuCommand option) const
    {
        if (isProperty(option))
            return propertyRule(option);
        if (CommandValueClass(option) == OptionClass::Group)
            return {option, false, groupRules(option)};
        FullFormPlusCache const* const value = CellStyleOptionValue(style, option);
        if (!value || IsInternalCommand(option) || (request.onlySet && !CellStyleSetsOption(style, option)))
            return {option, false, {}};
        return {option, value->isDelayed() && !request.absolute,
                request.absolute ? value->display() : value->written()};
    }

private:
    // {"SubOption" -> value, …}
    ExprRef groupRules(NMenuCommand group) const
    {
        std::vector<ExprRef> rules;
        for (NMenuCommand each = firstPublicCellStyleCom; each <= lastPublicCellStyleCom; each = each + 1)
            if (CommandParentOption(each) == group)
                if (NoteCommandData sub = rule(each); sub.value)
                    rules.push_back(MakeFunctionExpr(sub.isDelayed ? Symbol::RuleDelayed : Symbol::Rule,
                                                     MakeStringExpr(CommandOwnName(each)),
                                                     std::move(sub.value)));
        return rules.empty() ? ExprRef() : MakeListExpr(std::span(rules));
    }

    sCellStyle const* const style;
    OptionRulesRequest const request;
};

}

int PlaceOfRule(ExprObject const* rules, std::string_view name)
{
    for (int i = 1; rules && rules->isList() && i <= rules->length(); ++i) {
        ExprObject const* const rule = rules->part(i);
        if (rule->isRule() && rule->text(1) && rule->text(1) == name)
            return i;
    }
    return 0;
}

int WriteOptionRules(sCellStyle const* style, std::span<NMenuCommand const> options,
                     OptionRulesRequest const& request, RuleWriter const& writer)
{
    const RuleMaker maker(style, request);
    int count = 0;
    bool needComma = false;
    for (NMenuCommand option : options)
        if (const NoteCommandData rule = maker.rule(option); rule.value) {
            WriteNoteCommandData(rule, writer, needComma,
                                 request.withNames ? RuleName::AsInTable : RuleName::None);
            ++count;
        }
    return count;
}
