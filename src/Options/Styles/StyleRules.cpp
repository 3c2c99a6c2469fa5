#include "Options/Styles/StyleRules.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/String.h"
#include "Foundation/TextResourceNames.h"
#include "Options/CommandNumbers.h"
#include "Options/EvaluationContext.h"
#include "Options/Font.h"
#include "Options/GlobalStyles.h"
#include "Options/Styles/StyleBoxOptions.h"
#include "Options/Styles/StyleEditor.h"
#include "Options/Values/OptionStyles.h"
#include "Options/Values/OptionValueTable.h"
#include "Synaptor/Synaptor.h"

#include <vector>

namespace {

const PropertyReceiver noReceiver;
PropertyReceiver const* propertyReceiver = &noReceiver;

constexpr int MostNesting = 256;

bool isCellProperty(CommandOrOption option)
{
    return option >= firstCellProperty && option < firstNotebookProperty;
}

bool isNotebookProperty(CommandOrOption option)
{
    return option >= firstNotebookProperty && option < firstPublicStyleOption;
}

ExprRef ruleExpr(ExprRef name, ExprRef value, bool isDelayed)
{
    return MakeFunctionExpr(isDelayed ? Symbol::RuleDelayed : Symbol::Rule, std::move(name),
                            std::move(value));
}

// A rule among those of its group.
ExprRef inGroup(CommandOrOption group, ExprRef rule)
{
    return group == CommandOrOption::None
               ? rule
               : MakeRuleExpr(MakeSymbolExpr(CommandName(group)), MakeListExpr(std::move(rule)));
}

// Lays rules over a style. The later of two rules for one option counts.
class StyleReader
{
public:
    StyleReader(CellStyle* base, StyleReading const& reading)
        : reading(reading), base(base), editor(base), font(base->font->description)
    {}

    void add(ExprObject const* expression, CommandOrOption group, int depth = 0);
    void addRule(OptionRule const& rule, int depth = 0);
    CellStyle* finish();

private:
    void addNamed(ExprObject const* rule, CommandOrOption group, int depth);
    void addDirective(ExprObject const* directive, CommandOrOption group);
    void setValue(OptionRule const& rule);
    void setFontValue(CommandOrOption option, OptionValue const* value);
    void setBoxValue(CommandOrOption option, OptionValue const* value);
    void removeOption(CommandOrOption option);
    void keepUnknown(ExprObject const* rule, CommandOrOption group);
    void keepRefused(OptionRule const& rule);
    bool isOutdated(ExprObject const* keptRule) const;
    void keepRules();
    BoxOptions* holderFor(CommandOrOption option);

    StyleReading const& reading;
    EvaluationContext context; // of no object, so that nothing is evaluated for one
    CellStyle* base;
    StyleEditor editor;
    FontDescription font;
    std::array<std::unique_ptr<BoxOptions>, BoxTypeCount> holders;
    std::vector<ExprRef> unknownRules, styleNames;
    std::vector<CommandOrOption> removedOptions, removedProperties;
};

bool isNamedRule(ExprObject const* expression)
{
    return expression->isRule() && expression->part(1)->isSymbolOrString();
}

void StyleReader::add(ExprObject const* expression, CommandOrOption group, int depth)
{
    if (depth > MostNesting)
        return;
    if (expression->isList()) {
        for (int i = 1; i <= expression->length(); ++i)
            add(expression->part(i), group, depth + 1);
    } else if (expression->isRule() && expression->part(1)->isSymbolOrString()) {
        addNamed(expression, group, depth);
    } else if (reading.remove && expression->isSymbolOrString()) {
        removeOption(OptionNumberFromName(expression->text(), group));
    } else if (expression->isString()) {
        styleNames.emplace_back(expression);
        std::vector<ExprRef> all = styleNames;
        setValue({CommandOrOption::StyleNames, false, MakeListExpr(std::span(all))});
    } else if (const ExprRef rule = group == CommandOrOption::None ? RuleMeantBy(expression) : nullptr) {
        addNamed(rule.get(), group, depth);
    } else {
        addDirective(expression, group);
    }
}

void StyleReader::addNamed(ExprObject const* rule, CommandOrOption group, int depth)
{
    const CommandOrOption option = OptionNumberFromName(rule->text(1), group);
    if (option == CommandOrOption::None) {
        keepUnknown(rule, group);
        return;
    }
    // Outside of their groups, options of boxes mean nothing.
    if (CommandOwner(option) == OptionOwner::Box && group == CommandOrOption::None &&
        CommandGroup(option) != CommandOrOption::None) {
        keepUnknown(rule, group);
        return;
    }
    addRule({option, rule->isCallOf(Symbol::RuleDelayed), rule->part(2)}, depth);
}

void StyleReader::addRule(OptionRule const& rule, int depth)
{
    if (CommandValueClass(rule.command) == OptionClass::Group)
        add(rule.value.get(), rule.command, depth + 1);
    else if (reading.remove)
        removeOption(rule.command);
    else if (!(rule.value == Symbol::Inherited))
        setValue(rule);
}

// A name that begins with a colon is internal, and comes from nobody who may set it.
void StyleReader::keepUnknown(ExprObject const* rule, CommandOrOption group)
{
    char const* const name = rule->text(1);
    ReportErrorOfObject(TextResource::MEIllegalOptionName, String(name).toUTF8(),
                        group == CommandOrOption::None ? "Cell" : CommandName(group));
    if (name[0] == ':' || reading.remove)
        return;
    unknownRules.push_back(inGroup(group, rule));
}

// Another version of the program may know the value. It has no effect here, and is written back until the
// option is set.
void StyleReader::keepRefused(OptionRule const& rule)
{
    const CommandOrOption group = CommandGroup(rule.command);
    ExprRef name = group == CommandOrOption::None ? MakeSymbolExpr(CommandName(rule.command))
                                                  : MakeStringExpr(CommandOwnName(rule.command));
    unknownRules.push_back(inGroup(group, ruleExpr(std::move(name), rule.value, rule.isDelayed)));
}

// What is none is kept, as unknown rules are.
void StyleReader::addDirective(ExprObject const* directive, CommandOrOption group)
{
    CellStyle* const values = CellStyleWithNothingSet(GetBaseCellStyle());
    CellStyle* style = values;
    if (!AddDirectiveToStyle(directive, style) || style == values) {
        if (!reading.remove)
            unknownRules.push_back(inGroup(group, directive));
        return;
    }
    for (int level = 0; level < StyleLevelCount; ++level)
        ForStyleOptions(level, style->groups[std::size_t(level)]->setBits, [&](StyleOption option) {
            OptionValue const* const value = CellStyleOptionValue(style, option);
            editor.setValue(option, value, true, value->isConstant());
        });
    CopyFontDescription(style->font->description, font, style->font->description.setBits);
}

void StyleReader::setValue(OptionRule const& rule)
{
    if (isCellProperty(rule.command)) {
        if (reading.place.cell &&
            !propertyReceiver->setCellProperty(reading.place.notebook, reading.place.cell, rule.command,
                                               rule.value.get()))
            keepRefused(rule);
        return;
    }
    if (isNotebookProperty(rule.command)) {
        if (reading.place.notebook &&
            !propertyReceiver->setNotebookProperty(reading.place.notebook, rule.command, rule.value.get()))
            keepRefused(rule);
        return;
    }
    OptionValueRequest request;
    request.option = rule.command;
    request.isDelayed = rule.isDelayed;
    const OptionValueRef own = MakeOptionValue(context, rule.value.get(), request);
    if (!own) {
        keepRefused(rule);
        return;
    }
    const OptionValueRef value = LayOptionValue(nullptr, CellStyleOptionValue(base, rule.command), own.get(),
                                                CellStyleSetsOption(base, rule.command));
    switch (CommandOwner(rule.command)) {
    case OptionOwner::Style:
        editor.setValue(CommandStyleOption(rule.command), value.get(), true, value->isConstant());
        break;
    case OptionOwner::Font:
        setFontValue(rule.command, value.get());
        break;
    case OptionOwner::Box:
        setBoxValue(rule.command, value.get());
        break;
    default:
        break;
    }
}

void StyleReader::setFontValue(CommandOrOption option, OptionValue const* value)
{
    font.values[std::size_t(FontOptionIndex(option))] = OptionValueRef(value);
    font.setBits |= FontOptionBit(option);
}

// Null as long as the types of boxes are not registered.
BoxOptions* StyleReader::holderFor(CommandOrOption option)
{
    BoxTypeOptions const* const type = BoxTypeOfOption(option);
    if (!type || !base->boxOptions)
        return nullptr;
    std::unique_ptr<BoxOptions>& holder = holders[std::size_t(type->typeNumber)];
    if (!holder)
        holder = base->boxOptions->optionsByType[std::size_t(type->typeNumber)]->clone();
    return holder.get();
}

void StyleReader::setBoxValue(CommandOrOption option, OptionValue const* value)
{
    if (BoxOptions* const holder = holderFor(option)) {
        holder->slot(option) = OptionValueRef(value);
        holder->setPresent(option);
    }
}

void StyleReader::removeOption(CommandOrOption option)
{
    if (option == CommandOrOption::None)
        return;
    if (CommandValueClass(option) == OptionClass::Group) {
        for (int command = int(firstPublicStyleOption); command <= int(lastPublicStyleOption); ++command)
            if (CommandGroup(CommandOrOption(command)) == option)
                removeOption(CommandOrOption(command));
        return;
    }
    switch (CommandOwner(option)) {
    case OptionOwner::Style:
        editor.setFlag(CommandStyleOption(option), false);
        break;
    case OptionOwner::Font:
        font.setBits &= ~FontOptionBit(option);
        break;
    case OptionOwner::Box:
        if (BoxOptions* const holder = holderFor(option))
            holder->setPresent(option, false);
        break;
    default:
        removedProperties.push_back(option);
        return;
    }
    removedOptions.push_back(option);
}

// It has come anew, or was taken away.
bool StyleReader::isOutdated(ExprObject const* keptRule) const
{
    if (std::ranges::find(unknownRules, keptRule, &ExprRef::get) != unknownRules.end())
        return true;
    if (!isNamedRule(keptRule))
        return false;
    const std::string_view name = keptRule->text(1);
    const CommandOrOption option = OptionNumberFromName(keptRule->text(1));
    if (option != CommandOrOption::None && CommandValueClass(option) == OptionClass::Group)
        return false; // it may hold others
    return std::ranges::count(removedProperties, option) > 0 ||
           std::ranges::any_of(unknownRules, [&](ExprRef const& rule) {
               return isNamedRule(rule.get()) && rule->text(1) == name;
           });
}

void StyleReader::keepRules()
{
    const bool isKeeping = CellStyleSetsOption(base, StyleOption::UnknownRules);
    if (unknownRules.empty() && (removedProperties.empty() || !isKeeping))
        return;
    std::vector<ExprRef> rules;
    ExprObject const* const before = GetCellStyleExpr(base, StyleOption::UnknownRules);
    for (int i = 1; isKeeping && i <= before->length(); ++i)
        if (!isOutdated(before->part(i)))
            rules.emplace_back(before->part(i));
    rules.insert(rules.end(), unknownRules.begin(), unknownRules.end());
    if (rules.empty()) {
        editor.setFlag(StyleOption::UnknownRules, false);
        return;
    }
    OptionValueRequest request;
    request.option = CommandOrOption::UnknownRules;
    request.isDelayed = true; // the rules are data
    const ExprRef list = MakeListExpr(std::span(rules));
    const OptionValueRef value = MakeOptionValue(context, list.get(), request);
    editor.setValue(StyleOption::UnknownRules, value.get(), true, true);
}

CellStyle* StyleReader::finish()
{
    keepRules();
    editor.setFont(FontFromDescription(font));
    StyleBoxOptions* boxOptions = base->boxOptions;
    for (std::unique_ptr<BoxOptions>& holder : holders)
        if (holder)
            boxOptions = StyleBoxOptionsWith(boxOptions, BoxOptions::intern(std::move(holder)).get());
    editor.setBoxOptions(boxOptions);
    if (reading.removed)
        for (const CommandOrOption option : removedOptions)
            *reading.removed = MarkCellStyleOption(*reading.removed, option, true);
    return editor.finish();
}

}

ExprRef RuleMeantBy(ExprObject const* word)
{
    const std::string_view name = word->isSymbol() ? word->text() : "";
    if (word->isNumber() || IsKeywordOfList(CommandKeywordList(CommandOrOption::FontSize), name))
        return MakeRuleExpr(MakeSymbolExpr("FontSize"), word);
    if (name != "Bold" && name != "Italic")
        return nullptr;
    return MakeRuleExpr(MakeSymbolExpr(name == "Bold" ? "FontWeight" : "FontSlant"), MakeStringExpr(name));
}

void SetPropertyReceiver(PropertyReceiver const* receiver)
{
    propertyReceiver = receiver ? receiver : &noReceiver;
}

CellStyle* ReadCellStyleFromLink(SYLink* link, int count, CellStyle* base, StyleReading const& reading)
{
    StyleReader reader(base ? base : GetBaseCellStyle(), reading);
    int read = 0;
    for (; read < count; ++read) {
        const ExprRef rule = ReadExprFromLink(link);
        if (!rule)
            break;
        reader.add(rule.get(), reading.group);
    }
    return read > 0 || count == 0 ? reader.finish() : nullptr;
}

CellStyle* ReadCellStyleFromExprs(std::span<ExprObject const* const> expressions, CellStyle* base,
                                  StyleReading const& reading)
{
    StyleReader reader(base ? base : GetBaseCellStyle(), reading);
    for (ExprObject const* expression : expressions)
        reader.add(expression, reading.group);
    return reader.finish();
}

CellStyle* StyleFromRules(std::span<OptionRule const> rules, CellStyle* base, StyleReading const& reading)
{
    StyleReader reader(base ? base : GetBaseCellStyle(), reading);
    for (OptionRule const& rule : rules)
        reader.addRule(rule);
    return reader.finish();
}

CellStyle* AddToCellStyle(CellStyle* style, std::span<OptionRule const> rules)
{
    return StyleFromRules(rules, style);
}

CellStyle* StyleWithRule(CellStyle* style, ExprObject const* rule, Notebook* notebook)
{
    return ReadCellStyleFromExprs(std::span(&rule, 1), style, {notebook});
}

namespace {

bool isCachedDynamicContent(CommandOrOption option)
{
    const std::string_view name = CommandOwnName(option);
    return name == "CachedValue" || name == "ImageSizeCache";
}

// The rules of what a style sets, in the order of the command table. The options of a group stand in one
// rule.
class StyleRuleCollector
{
public:
    StyleRuleCollector(CellStyle const* style, bool maintainDynamicCaches)
        : style(style), maintainDynamicCaches(maintainDynamicCaches)
    {}

    std::vector<OptionRule> collect()
    {
        std::vector<CommandOrOption> set = setOptions();
        std::vector<OptionRule> rules;
        for (std::size_t i = 0; i < set.size();) {
            const CommandOrOption group = CommandGroup(set[i]);
            if (group == CommandOrOption::None) {
                rules.push_back(rule(set[i++]));
                continue;
            }
            std::vector<ExprRef> members;
            for (; i < set.size() && CommandGroup(set[i]) == group; ++i) {
                OptionRule own = rule(set[i]);
                members.push_back(
                    ruleExpr(MakeStringExpr(CommandOwnName(set[i])), std::move(own.value), own.isDelayed));
            }
            rules.push_back({group, false, MakeListExpr(std::span(members))});
        }
        return rules;
    }

private:
    // The place of an option among the rules: that of its group, then its own.
    static std::pair<int, int> order(CommandOrOption option)
    {
        const CommandOrOption group = CommandGroup(option);
        return {int(group == CommandOrOption::None ? option : group), int(option)};
    }

    std::vector<CommandOrOption> setOptions() const
    {
        std::vector<CommandOrOption> options;
        const auto add = [&](CommandOrOption option) {
            if (!IsInternalCommand(option) && (maintainDynamicCaches || !isCachedDynamicContent(option)))
                options.push_back(option);
        };
        for (int level = 0; level < StyleLevelCount; ++level)
            ForStyleOptions(level, style->groups[std::size_t(level)]->setBits,
                            [&](StyleOption option) { add(PlaceOfStyleOption(option).command); });
        for (int index = 0; index < FontOptionCount; ++index)
            if (style->font->description.setBits >> index & 1)
                add(FirstFontOption + index);
        if (style->boxOptions && style->boxOptions->hasValues)
            for (BoxOptionsRef const& holder : style->boxOptions->optionsByType)
                for (int index = 0; holder && index < holder->shared()->optionCount(); ++index)
                    if (holder->optionsPresent() >> index & 1)
                        add(holder->shared()->firstCommand + index);
        std::ranges::sort(options, {}, order);
        return options;
    }

    OptionRule rule(CommandOrOption option) const
    {
        OptionValue const* const value = CellStyleOptionValue(style, option);
        return {option, value->isDelayed(), value->written()};
    }

    CellStyle const* const style;
    bool const maintainDynamicCaches;
};

// Whether the style has a value of its own for what a kept rule wanted to set. Not all that is kept is a
// rule.
bool isReplaced(ExprObject const* rule, CellStyle const* style)
{
    if (!isNamedRule(rule))
        return false;
    CommandOrOption option = OptionNumberFromName(rule->text(1));
    if (option != CommandOrOption::None && CommandValueClass(option) == OptionClass::Group) {
        if (!isNamedRule(rule->part(2, 1)))
            return false;
        option = OptionNumberFromName(rule->part(2, 1)->text(1), option);
    }
    return option != CommandOrOption::None && CellStyleSetsOption(style, option);
}

// The rules that the program does not know, as they came.
std::vector<ExprObject const*> unknownRules(CellStyle const* style)
{
    std::vector<ExprObject const*> rules;
    if (!CellStyleSetsOption(style, StyleOption::UnknownRules))
        return rules;
    ExprObject const* const kept = GetCellStyleExpr(style, StyleOption::UnknownRules);
    for (int i = 1; i <= kept->length(); ++i)
        if (!isReplaced(kept->part(i), style))
            rules.push_back(kept->part(i));
    return rules;
}

}

ExprObject const* UnknownRuleValue(CellStyle const* style, std::string_view name)
{
    for (ExprObject const* const rule : unknownRules(style))
        if (isNamedRule(rule) && rule->text(1) == name)
            return rule->part(2);
    return nullptr;
}

void WriteCellStyle(CellStyle const* style, RuleWriter const& writer, bool& needComma,
                    StyleWriting const& writing)
{
    const RuleName name = writing.withNames ? RuleName::AsInTable : RuleName::None;
    for (OptionRule const& rule : StyleRuleCollector(style, writing.maintainDynamicCaches).collect())
        if (writing.command == CommandOrOption::None || writing.command == rule.command)
            WriteOptionRule(rule, writer, needComma, name);
    if (writing.command == CommandOrOption::None)
        for (ExprObject const* rule : unknownRules(style))
            WriteRuleExpr(rule, writer, needComma);
}

int CellStyleOptionCount(CellStyle const* style, bool maintainDynamicCaches)
{
    return int(StyleRuleCollector(style, maintainDynamicCaches).collect().size() +
               unknownRules(style).size());
}

int GetCellStyleRules(CellStyle const* style, CommandOrOption option, OptionRuleArray& rules,
                      Array<bool>* setFlags)
{
    if (option == EverySetOption && !CellStyleSetsAny(style))
        return 0;
    const int before = rules.getSize();
    const auto add = [&](CommandOrOption each) {
        OptionValue const* const value = CellStyleOptionValue(style, each);
        if (!value || IsInternalCommand(each))
            return;
        rules.add({each, value->isDelayed(), value->written()});
        if (setFlags)
            setFlags->add(CellStyleSetsOption(style, each));
    };
    const bool isOne = int(option) > 0 && CommandValueClass(option) != OptionClass::Group;
    if (isOne) {
        add(option);
        return rules.getSize() - before;
    }
    for (CommandOrOption each = firstPublicStyleOption; each <= lastPublicStyleOption; each = each + 1) {
        const bool isWanted = option == EveryPublicOption ? true
                              : option == EverySetOption  ? CellStyleSetsOption(style, each)
                                                          : CommandGroup(each) == option;
        if (isWanted)
            add(each);
    }
    return rules.getSize() - before;
}
