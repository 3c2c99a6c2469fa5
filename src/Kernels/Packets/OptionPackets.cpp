// Kernels read and set the options of the program, notebooks, cells and boxes.
#include "Boxes/Box.h"
#include "Boxes/BoxMakers.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Files/Opening/FileDialogs.h"
#include "Graphics3D/Graphics3DBox.h"
#include "Graphics3D/ViewOptions.h"
#include "Kernels/Dynamic/NumberedObjects.h"
#include "Kernels/Dynamic/OptionObjects.h"
#include "Kernels/Packets/NotebookPackets.h"
#include "Kernels/Packets/PacketCall.h"
#include "Kernels/Packets/SelectionMoves.h"
#include "Notebook/StyleCommands.h"
#include "Options/CommandNumbers.h"
#include "Options/CommandTable.h"
#include "Options/PacketNumbers.h"
#include "Options/Styles/StyleRules.h"

#include <algorithm>
#include <optional>

namespace {

OptionObject takeObject(PacketCall& call)
{
    const OptionObject object = FindOptionObject(call.argument().get(), call);
    if (!object)
        throw NothingThere();
    return object;
}

// Options belong to an object that stands at their level or further out.

StyleLevel levelOf(CommandOrOption option)
{
    if (CommandOwner(option) != OptionOwner::Style)
        return StyleLevel::Box;
    StyleOption const place = CommandStyleOption(option);
    return place == StyleOption::None ? StyleLevel::Internal : StyleLevel(StyleOptionLevel(place));
}

StyleLevel levelOf(OptionObject const& object)
{
    if (object.boxNumber)
        return StyleLevel::Box;
    if (object.cell)
        return StyleLevel::Cell;
    return object.found.kind == FoundNotebook::Document ? StyleLevel::Notebook : StyleLevel::FrontEnd;
}

struct OptionReading
{
    bool isAbsolute = false; // what is in force, without Dynamic and relative parts
    bool isFull = false;     // also what the object does not set itself
    StyleLevel level = StyleLevel::FrontEnd;
    CommandOrOption group{};           // of a type of box, whose options go by their own names
    char const* environment = nullptr; // of the notebook; what Automatic means there
};

// Options as files have them: those of a group stand in one rule.
class Rules
{
public:
    explicit Rules(CommandOrOption ownGroup) : ownGroup(ownGroup) {}

    void add(CommandOrOption option, ExprRef value, bool isDelayed = false)
    {
        const CommandOrOption group = CommandGroup(option);
        const bool isInGroup = group != CommandOrOption::None && group != ownGroup;
        char const* const name = CommandOwnName(option);
        const ExprRef rule =
            MakeFunctionExpr(isDelayed ? Symbol::RuleDelayed : Symbol::Rule,
                             isInGroup ? MakeStringExpr(name) : MakeSymbolExpr(name), std::move(value));
        const auto known = std::ranges::find(groups, group, &Group::number);
        if (isInGroup && known != groups.end())
            known->rules.push_back(rule);
        else
            groups.push_back({isInGroup ? group : CommandOrOption::None, {rule}});
    }

    std::vector<ExprRef> take() const
    {
        std::vector<ExprRef> rules;
        for (Group const& group : groups)
            rules.push_back(group.number == CommandOrOption::None
                                ? group.rules.front()
                                : MakeRuleExpr(MakeSymbolExpr(CommandName(group.number)),
                                               MakeListExpr(std::span(group.rules))));
        return rules;
    }

private:
    struct Group
    {
        CommandOrOption number; // None for an option that stands alone
        std::vector<ExprRef> rules;
    };

    CommandOrOption const ownGroup;
    std::vector<Group> groups;
};

void add(Rules& rules, OptionRule const& option, OptionReading const& reading, CellStyle const* inForce)
{
    if (reading.environment && option.command == CommandOrOption::StyleEnvironment &&
        option.value == BuiltinSymbol(Symbol::Automatic))
        return rules.add(option.command, MakeStringExpr(reading.environment));
    OptionValue const* const value =
        reading.isAbsolute ? CellStyleOptionValue(inForce, option.command) : nullptr;
    if (value && value->display())
        return rules.add(option.command, value->display());
    rules.add(option.command, option.value, option.isDelayed);
}

void collectFromStyle(CellStyle const* own, CellStyle const* inForce, CommandOrOption option,
                      OptionReading const& reading, Rules& rules)
{
    OptionRuleArray found;
    Array<bool> areSet;
    GetCellStyleRules(reading.isFull ? inForce : own, option, found, &areSet);
    for (int i = 0; i < found.getSize(); ++i)
        if ((reading.isFull || areSet[i]) && levelOf(found[i].command) >= reading.level)
            add(rules, found[i], reading, inForce);
}

// What the box sets itself, and what a style box lays over its content.
void collectFromBox(Box const& box, CommandOrOption option, OptionReading const& reading, Rules& rules)
{
    OptionRuleArray found;
    if (BoxOptions const* const holder = box.optionValues(); holder && holder->shared()->hasOptions())
        holder->shared()->appendRules(holder, CommandOrOption::None, found, nullptr,
                                      reading.isAbsolute ? BoxTypeOptions::ValueForm::Resolved
                                                         : BoxTypeOptions::ValueForm::Written);
    if (CellStyle const* const options = box.ownOptions())
        GetCellStyleRules(options, EverySetOption, found);
    // What is in force of a view are its numbers.
    if (box.is(BoxTypeNumber::Graphics3DBox) && (reading.isAbsolute || reading.isFull))
        for (OptionRule& number : ViewInNumbers(static_cast<Graphics3DBox const&>(box))) {
            const int known = found.find(number);
            if (known >= 0)
                found[known] = std::move(number);
            else
                found.add(std::move(number));
        }
    const std::string_view wanted = int(option) > 0 ? CommandOwnName(option) : "";
    OptionReading asWritten = reading;
    asWritten.isAbsolute = false;
    for (int i = 0; i < found.getSize(); ++i)
        if (wanted.empty() || wanted == CommandOwnName(found[i].command))
            add(rules, found[i], asWritten, nullptr);
    if (found.isEmpty() && reading.isFull && int(option) > 0 && box.resolvedStyle)
        collectFromStyle(box.resolvedStyle, box.resolvedStyle, option, reading, rules);
}

// Properties of cells and notebooks that stand among their options.

ExprRef tagsOf(Cell const& cell)
{
    std::vector<ExprRef> tags;
    for (std::string const& tag : cell.tags)
        tags.push_back(MakeStringExpr(tag));
    return tags.size() == 1 ? tags.front() : MakeListExpr(std::span(tags));
}

ExprRef propertyOf(OptionObject const& object, CommandOrOption property)
{
    Cell const* const cell = object.boxNumber ? nullptr : object.cell.get();
    if (cell && property == CommandOrOption::CellLabel && !cell->label.empty())
        return MakeStringExprFromUnicode(cell->label);
    if (cell && property == CommandOrOption::CellTags && !cell->tags.empty())
        return tagsOf(*cell);
    if (cell && property == CommandOrOption::CellID && cell->cellID)
        return MakeIntegerExpr(cell->cellID);
    if (!object.cell && object.found.notebook && property == CommandOrOption::StyleDefinitions)
        return object.found.notebook->getStyleDefinitions();
    return nullptr;
}

void collectProperties(OptionObject const& object, CommandOrOption option, Rules& rules)
{
    for (const CommandOrOption property : {CommandOrOption::CellLabel, CommandOrOption::CellTags,
                                           CommandOrOption::CellID, CommandOrOption::StyleDefinitions})
        if (int(option) <= 0 || option == property)
            if (const ExprRef value = propertyOf(object, property))
                rules.add(property, value);
}

void collect(OptionObject const& object, CommandOrOption option, OptionReading const& reading, Rules& rules)
{
    NumberedObject const* const box = object.boxNumber ? FindNumberedObject(object.boxNumber) : nullptr;
    if (box && box->box)
        return collectFromBox(*box->box, option, reading, rules);
    collectProperties(object, option, rules);
    OptionReading inNotebook = reading;
    inNotebook.environment =
        reading.isAbsolute && object.found.notebook ? object.found.notebook->styleEnvironment() : nullptr;
    collectFromStyle(object.ownStyle(), object.fullStyle(), option, inNotebook, rules);
}

CommandOrOption numberOf(std::string_view name)
{
    const CommandOrOption option = OptionNumberFromName(name);
    return option == CommandOrOption::None ? CommandNumberFromName(name) : option;
}

// Those of the group go first: several types of box have an option of that name.
std::vector<CommandOrOption> takeNames(PacketCall& call, CommandOrOption group)
{
    const ExprRef names = call.argument();
    std::vector<CommandOrOption> options;
    const auto add = [&](ExprObject const* name) {
        if (!name->isSymbolOrString())
            throw PacketError{"The name of an option is expected."};
        const CommandOrOption own = OptionNumberFromName(name->text(), group);
        if (const CommandOrOption option = own != CommandOrOption::None ? own : numberOf(name->text());
            option != CommandOrOption::None)
            options.push_back(option);
    };
    if (!names->isList())
        add(names.get());
    for (int i = 1; names->isList() && i <= names->length(); ++i)
        add(names->part(i));
    return options;
}

// A symbol names a kind of object, of which the program's defaults are told.
struct Kind
{
    OptionObject program;
    StyleLevel level = StyleLevel::FrontEnd;
    CommandOrOption group{}; // of a type of box, which holds its options
};

CommandOrOption groupOfType(BoxType const* type)
{
    return type && type->firstOption != CommandOrOption::None ? CommandGroup(type->firstOption)
                                                              : CommandOrOption::None;
}

CommandOrOption groupOfBox(OptionObject const& object)
{
    NumberedObject const* const box = object.boxNumber ? FindNumberedObject(object.boxNumber) : nullptr;
    return box && box->box ? groupOfType(&box->box->type()) : CommandOrOption::None;
}

std::optional<Kind> kindNamed(ExprObject const& symbol)
{
    constexpr std::pair<std::string_view, StyleLevel> levels[] = {
        {"FrontEndObject", StyleLevel::FrontEnd},
        {"FrontEndSessionObject", StyleLevel::FrontEnd},
        {"Notebook", StyleLevel::Notebook},
        {"NotebookObject", StyleLevel::Notebook},
        {"Cell", StyleLevel::Cell},
        {"CellObject", StyleLevel::Cell},
        {"StyleBox", StyleLevel::Box}};
    if (!symbol.isSymbol() || symbol.text()[0] == '$')
        return std::nullopt;
    const std::string_view name = WithoutFrontEndContext(symbol.text());
    Kind kind{{{FoundNotebook::Program}}};
    if (auto const* const level =
            std::ranges::find(levels, name, &std::pair<std::string_view, StyleLevel>::first);
        level != std::end(levels)) {
        kind.level = level->second;
        return kind;
    }
    kind.group = groupOfType(FindBoxType(name, BoxContext::Any));
    return kind.group == CommandOrOption::None ? std::nullopt : std::optional(kind);
}

void dependOn(PacketCall const& call, OptionObject const& object)
{
    if (object.found.notebook)
        call.dependOn(&object.found.notebook->optionTrigger);
    else
        call.dependOn(object.found.kind == FoundNotebook::Session ? SessionOptionTrigger()
                                                                  : FrontEndOptionTrigger());
}

template <bool isAbsolute, bool isFull>
void read(PacketCall& call)
{
    const std::optional<Kind> kind = kindNamed(*call.nextArgument());
    const OptionObject object = kind ? (call.argument(), kind->program) : takeObject(call);
    dependOn(call, object);
    const OptionReading reading{isAbsolute, isFull || kind, kind ? kind->level : levelOf(object),
                                kind ? kind->group : groupOfBox(object)};
    const bool isOne = call.argumentsLeft() > 0 && !call.nextArgument()->isList();
    const std::vector<CommandOrOption> options =
        call.argumentsLeft() > 0 ? takeNames(call, reading.group)
        : kind ? std::vector{kind->group == CommandOrOption::None ? EveryPublicOption : kind->group}
               : std::vector{isFull ? EveryPublicOption : EverySetOption};
    Rules found(reading.group);
    for (const CommandOrOption option : options)
        collect(object, option, reading, found);
    const std::vector<ExprRef> rules = found.take();
    if (isFull && isOne)
        return call.reply(rules.size() == 1 ? ExprRef(rules.front()->part(2)) : ExprRef(Symbol::Failed));
    call.reply(MakeListExpr(std::span(rules)));
}

void setInScope(Notebook& notebook, OptionScope scope, ExprObject const& rule, bool removes)
{
    if (rule.isList()) {
        for (int i = 1; i <= rule.length(); ++i)
            setInScope(notebook, scope, *rule.part(i), removes);
        return;
    }
    ExprObject const* const name = rule.isRule() ? rule.part(1) : &rule;
    if (!name->isSymbolOrString())
        return;
    if (WithoutFrontEndContext(name->text()) == "NotebookSelection" && rule.isRule() && !removes) {
        SetSelectionFrom(notebook, *rule.part(2));
        return;
    }
    const CommandOrOption option = OptionNumberFromName(name->text());
    if (option != CommandOrOption::None && (removes || rule.isRule()))
        SetOptionInScope(notebook, scope, option, removes ? nullptr : rule.part(2));
    else if (rule.isRule() && !removes && numberOf(name->text()) == CommandOrOption::StyleDefinitions)
        notebook.setStyleDefinitions(rule.part(2));
}

std::vector<ExprRef> takeRules(PacketCall& call)
{
    std::vector<ExprRef> rules;
    while (call.argumentsLeft() > 0)
        rules.push_back(call.argument());
    return rules;
}

// The defaults of a type of box stand in a group of the program's options.
ExprRef inGroup(CommandOrOption group, std::vector<ExprRef> rules)
{
    return MakeRuleExpr(MakeSymbolExpr(CommandName(group)), MakeListExpr(std::span(rules)));
}

template <bool removes>
void set(PacketCall& call)
{
    const std::optional<Kind> kind = kindNamed(*call.nextArgument());
    const OptionObject object = kind ? (call.argument(), kind->program) : takeObject(call);
    const OptionScope scope = call.scope(OptionScope::NotebookDefault);
    std::vector<ExprRef> held = takeRules(call);
    if (held.empty() || (kind && kind->group == CommandOrOption::None && kind->level != StyleLevel::FrontEnd))
        return;
    if (kind && kind->group != CommandOrOption::None)
        held = {inGroup(kind->group, std::move(held))};
    std::vector<ExprObject const*> rules;
    for (ExprRef const& rule : held)
        rules.push_back(rule.get());
    FlushPendingOutput(*call.kernel);
    if (object.cell || object.found.kind != FoundNotebook::Document)
        return object.change(rules, removes);
    for (ExprObject const* const rule : rules)
        if (object.found.notebook)
            setInScope(*object.found.notebook, scope, *rule, removes);
}

void setSelectionStyle(PacketCall& call)
{
    Notebook& notebook = call.notebook();
    if (call.argumentsLeft() > 0)
        SetSelectionStyle(notebook, call.argument().get());
}

constexpr PacketHandler Handlers[] = {
    {PacketCommand::Options, read<false, false>, 1, true},
    {PacketCommand::FullOptions, read<true, true>, 1, true},
    {PacketCommand::AbsoluteOptions, read<true, false>, 1, true},
    {PacketCommand::LocalOptions, read<false, false>, 1, true},
    {PacketCommand::LocalAbsoluteOptions, read<true, false>, 1, true},
    {PacketCommand::SetOptions, set<false>, 1},
    {PacketCommand::RemoveOptions, set<true>, 1},
    {PacketCommand::SetLocalOptions, set<false>, 1},
    {PacketCommand::SelectionSetStyle, setSelectionStyle, 1},
};

}

void InitOptionPackets()
{
    AddPacketHandlers(Handlers);
}
