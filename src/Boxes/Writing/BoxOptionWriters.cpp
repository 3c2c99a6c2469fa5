#include "Boxes/Writing/BoxWriters.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/Streams/TextStream.h"
#include "Options/CommandNumbers.h"
#include "Options/OptionRule.h"
#include "Options/Styles/StyleRules.h"

#include <bit>

namespace {

// The rules that the reader kept because the type does not take them.
ExprObject const* refusedRules(Box const& box)
{
    ExprObject const* const extra = box.optionValues() ? box.optionValues()->extraOptions() : nullptr;
    ExprObject const* const rules = extra && !extra->isAtom() ? extra->part(1) : nullptr;
    return rules && rules->isList() ? rules : nullptr;
}

bool isArgument(Box const& box, CommandOrOption option)
{
    return option == box.type().argumentOption || IsInternalCommand(option);
}

OptionRuleArray optionRules(Box const& box)
{
    OptionRuleArray rules;
    BoxOptions const* const holder = box.optionValues();
    if (!holder || holder->optionsPresent() == 0)
        return rules;
    holder->shared()->appendRules(holder, CommandOrOption::None, rules, nullptr);
    // These are arguments of the expression.
    for (int i = rules.getSize(); i-- > 0;)
        if (isArgument(box, rules[i].command))
            rules.removeIndex(i);
    rules.sort();
    return rules;
}

StyleWriting styleWriting(CellStyle const* options)
{
    StyleWriting writing;
    writing.maintainDynamicCaches = GetCellStyleBool(options, StyleOption::MaintainDynamicCaches);
    return writing;
}

int styleRuleCount(Box const& box)
{
    CellStyle const* const options = box.ownOptions();
    return options ? CellStyleOptionCount(options, styleWriting(options).maintainDynamicCaches) : 0;
}

void writeStyleRules(Box const& box, RuleWriter const& writer, bool& needComma)
{
    if (CellStyle const* const options = box.ownOptions())
        WriteCellStyle(options, writer, needComma, styleWriting(options));
}

}

int CountOptionsToWrite(Box const& box)
{
    int count = styleRuleCount(box);
    if (!box.optionValues())
        return count;
    for (std::uint64_t options = box.optionValues()->optionsPresent(); options; options &= options - 1)
        count += !isArgument(box, box.type().firstOption + std::countr_zero(options));
    ExprObject const* const refused = refusedRules(box);
    return count + (refused ? refused->length() : 0);
}

void PutBoxOptions(Box const& box, SYLink* link)
{
    if (ExprObject const* const refused = refusedRules(box))
        for (int i = 1; i <= refused->length(); ++i)
            refused->part(i)->putToLink(link);
    bool needComma = false;
    for (OptionRule const& rule : optionRules(box))
        WriteOptionRule(rule, {nullptr, link}, needComma, RuleName::OfBox);
    writeStyleRules(box, {nullptr, link}, needComma);
}

void WriteBoxOptions(Box const& box, TextStream* stream, BoxTextWriting const& info)
{
    if (ExprObject const* const refused = refusedRules(box))
        for (int i = 1; i <= refused->length(); ++i) {
            WriteStringToTextStream(stream, ",\n");
            WriteExprToTextStream(refused->part(i), stream, info.precedence);
        }
    bool needComma = true;
    for (OptionRule const& rule : optionRules(box))
        WriteOptionRule(rule, {stream, nullptr}, needComma, RuleName::OfBox);
    writeStyleRules(box, {stream, nullptr}, needComma);
}
