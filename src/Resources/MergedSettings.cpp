#include "Resources/MergedSettings.h"

#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Options/CommandTable.h"

#include <algorithm>
#include <map>
#include <optional>

namespace {

// The rule of an option in the three texts; null where it is not set.
struct Versions
{
    ExprRef before, own, theirs;
};
// By the name of the option's group, and its own.
using SettingName = std::pair<std::string, std::string>;
using Settings = std::map<SettingName, Versions>;

void addRules(ExprObject const* rules, int first, std::string const& group, ExprRef Versions::*version,
              Settings& settings)
{
    for (int i = first; i <= rules->length(); ++i) {
        ExprObject const* const rule = rules->part(i);
        if (!rule->isRule() || !rule->text(1))
            continue;
        const std::string name = rule->text(1);
        const CommandOrOption option = group.empty() ? OptionNumberFromName(name) : CommandOrOption{};
        if (option != CommandOrOption{} && CommandValueClass(option) == OptionClass::Group)
            addRules(rule->part(2), 1, name, version, settings);
        else
            settings[{group, name}].*version = rule;
    }
}

void addText(std::string const& text, ExprRef Versions::*version, Settings& settings)
{
    if (const ExprRef call = ParseStringToExpr(text))
        addRules(call.get(), 2, {}, version, settings);
}

// Where two copies of the program note something by themselves, the last one may stay.
bool isNotedByProgram(SettingName const& name)
{
    return name.second == "NotebooksMenu" || name.second == "NotebookBrowseDirectory" ||
           name.first.ends_with("Settings");
}

// What somebody draws with is not exchanged under his hand.
bool isTool(SettingName const& name)
{
    return name.second.ends_with("2DTool") || name.second.ends_with("3DTool");
}

// Words, files or definitions, of which people add one after the other.
bool isCollection(CommandOrOption option)
{
    using Type = OptionValueType;
    constexpr Type collections[] = {Type::StringList,  Type::FileNameList,  Type::StringRuleList,
                                    Type::RuleList,    Type::EvaluatorList, Type::FontSubstitutionList,
                                    Type::FileMenuList};
    return option != CommandOrOption{} && std::ranges::count(collections, CommandValueType(option)) > 0;
}

std::vector<ExprRef> entriesOf(ExprObject const* list)
{
    std::vector<ExprRef> entries;
    for (int i = 1; i <= list->length(); ++i)
        entries.emplace_back(list->part(i));
    return entries;
}

// Own entries without what the other copy took away, then what it added; nothing when both have changed the
// definition of one name.
std::optional<ExprRef> mergedCollection(ExprObject const* before, ExprObject const* own,
                                        ExprObject const* theirs)
{
    const std::vector<ExprRef> old = entriesOf(before), others = entriesOf(theirs);
    const auto isIn = [](std::vector<ExprRef> const& entries, ExprRef const& entry) {
        return std::ranges::find(entries, entry) != entries.end();
    };
    std::vector<ExprRef> merged = entriesOf(own);
    std::erase_if(merged, [&](ExprRef const& entry) { return isIn(old, entry) && !isIn(others, entry); });
    for (ExprRef const& entry : others) {
        if (isIn(old, entry) || isIn(merged, entry))
            continue;
        if (entry->isRule() && std::ranges::any_of(merged, [&](ExprRef const& other) {
                return other->isRule() && other->part(1) == entry->part(1);
            }))
            return {};
        merged.push_back(entry);
    }
    return MakeListExpr(std::span(merged));
}

std::optional<ExprRef> mergedValue(CommandOrOption option, ExprObject const* before, ExprObject const* own,
                                   ExprObject const* theirs)
{
    if (!isCollection(option) || !own || !own->isList() || !theirs->isList())
        return {};
    const ExprRef standard = before ? ExprRef(before) : ParseStringToExpr(CommandDefault(option));
    return mergedCollection(standard.get(), own, theirs);
}

ExprRef ruleFor(SettingName const& name, ExprRef rule)
{
    if (name.first.empty())
        return rule;
    return MakeRuleExpr(MakeSymbolExpr(name.first), MakeListExpr(std::move(rule)));
}

void compare(SettingName const& name, Versions const& rules, OtherSettings& others)
{
    const auto valueOf = [](ExprRef const& rule) { return rule ? rule->part(2) : nullptr; };
    ExprObject const *const before = valueOf(rules.before), *const own = valueOf(rules.own),
                            *const theirs = valueOf(rules.theirs);
    if (theirs == before || theirs == own || isTool(name))
        return;
    if (!theirs) {
        if (own == before && !isNotedByProgram(name))
            others.reset.push_back(ruleFor(name, rules.before));
        return;
    }
    const CommandOrOption option = OptionNumberFromName(name.second, OptionNumberFromName(name.first));
    if (own == before)
        others.changed.push_back(ruleFor(name, rules.theirs));
    else if (const std::optional<ExprRef> value = mergedValue(option, before, own, theirs))
        others.changed.push_back(ruleFor(name, MakeRuleExpr(rules.theirs->part(1), *value)));
    else if (!isNotedByProgram(name))
        others.disputed.push_back(ruleFor(name, rules.theirs));
}

}

OtherSettings SettingsChangedElsewhere(std::string const& before, std::string const& own,
                                       std::string const& theirs)
{
    Settings settings;
    addText(before, &Versions::before, settings);
    addText(own, &Versions::own, settings);
    addText(theirs, &Versions::theirs, settings);
    OtherSettings others;
    for (auto const& [name, rules] : settings)
        compare(name, rules, others);
    return others;
}
