// Kernels read and set the options of the program, notebooks and cells.
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Kernels/Dynamic/OptionObjects.h"
#include "Kernels/Packets/NotebookPackets.h"
#include "Kernels/Packets/PacketCall.h"
#include "Kernels/Packets/SelectionMoves.h"
#include "Notebook/StyleCommands.h"
#include "Options/CommandTable.h"
#include "Options/Styles/StyleRules.h"

namespace {

OptionObject takeObject(PacketCall& call)
{
    const OptionObject object = FindOptionObject(call.argument().get(), call);
    if (!object)
        throw NothingThere();
    return object;
}

struct OptionReading
{
    bool isAbsolute = false; // evaluated, as in force
    bool isFull = false;     // also what the object does not set itself
};

ExprRef ruleOf(NoteCommandData const& option)
{
    const ExprRef name = MakeSymbolExpr(CommandName(option.command));
    return option.isDelayed ? MakeFunctionExpr("RuleDelayed", name, option.value)
                            : MakeRuleExpr(name, option.value);
}

void collect(OptionObject const& object, NMenuCommand option, OptionReading reading,
             std::vector<ExprRef>& rules)
{
    NoteCommandDataArray found;
    NArray<bool> areSet;
    GetCellStyleOptionFullForm(reading.isFull ? object.fullStyle() : object.ownStyle(), option, found,
                               &areSet);
    for (int i = 0; i < found.getSize(); ++i)
        if (reading.isFull || areSet[i])
            rules.push_back(ruleOf(found[i]));
}

std::vector<NMenuCommand> takeNames(PacketCall& call)
{
    const ExprRef names = call.argument();
    std::vector<NMenuCommand> options;
    const auto add = [&](ExprObject const* name) {
        if (!name->isSymbolOrString())
            throw PacketError{"The name of an option is expected."};
        if (const NMenuCommand option = OptionNumberFromName(name->text()); option != NMenuCommand::None)
            options.push_back(option);
    };
    if (!names->isList())
        add(names.get());
    for (int i = 1; names->isList() && i <= names->length(); ++i)
        add(names->part(i));
    return options;
}

template <bool isAbsolute, bool isFull>
void read(PacketCall& call)
{
    const OptionObject object = takeObject(call);
    const bool isOne = call.argumentsLeft() > 0 && !call.nextArgument()->isList();
    const std::vector<NMenuCommand> options =
        call.argumentsLeft() > 0 ? takeNames(call) : std::vector{isFull ? EveryPublicOption : EverySetOption};
    std::vector<ExprRef> rules;
    for (const NMenuCommand option : options)
        collect(object, option, {isAbsolute, isFull}, rules);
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
        SetSelectionFromSpec(notebook, *rule.part(2));
        return;
    }
    const NMenuCommand option = OptionNumberFromName(name->text());
    if (option != NMenuCommand::None && (removes || rule.isRule()))
        SetOptionInScope(notebook, scope, option, removes ? nullptr : rule.part(2));
}

template <bool removes>
void set(PacketCall& call)
{
    const OptionObject object = takeObject(call);
    const OptionScope scope = call.scope(OptionScope::NotebookDefault);
    std::vector<ExprRef> held;
    std::vector<ExprObject const*> rules;
    while (call.argumentsLeft() > 0)
        rules.push_back(held.emplace_back(call.argument()).get());
    if (rules.empty())
        return;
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
