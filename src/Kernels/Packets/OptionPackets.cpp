// Kernels read and set the options of the program, notebooks and cells.
#include "Cells/CellStyles.h"
#include "Cells/Typeset/Restyling.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Kernels/Dynamic/FrontEndObjects.h"
#include "Kernels/Packets/NotebookPackets.h"
#include "Kernels/Packets/ObjectReferences.h"
#include "Kernels/Packets/PacketCall.h"
#include "Notebook/CellListEdit.h"
#include "Notebook/StyleCommands.h"
#include "Options/CommandTable.h"
#include "Options/GlobalStyles.h"
#include "Options/Styles/StyleRules.h"

namespace {

struct OptionObject
{
    FoundNotebook found = {};
    LiveRef<cellRecord> cell = nullptr;
    int boxNumber = 0; // of a box in the cell

    // Null once it has gone.
    Box* box() const
    {
        FEObj const* const object = boxNumber ? FEObjFromNumber(boxNumber) : nullptr;
        return object ? object->box : nullptr;
    }

    // What it sets itself, and all that holds there.
    sCellStyle* ownStyle() const;
    sCellStyle* fullStyle() const;
};

sCellStyle* OptionObject::ownStyle() const
{
    if (cell)
        return cell->cellStyle;
    if (found.kind == FoundNotebook::Document)
        return found.notebook->style();
    return found.kind == FoundNotebook::Session ? GetSessionCellStyle() : GetGlobalCellStyle();
}

sCellStyle* OptionObject::fullStyle() const
{
    if (cell) {
        CellFullFormQuery(*cell);
        return cell->effectiveStyle;
    }
    return found.kind == FoundNotebook::Document ? found.notebook->resolvedStyle() : ownStyle();
}

OptionObject takeObject(PacketCall& call)
{
    const ExprRef named = call.argument();
    if (FEObj const* const object = FindReferredObject(named.get()); object && object->box && object->cell())
        return {{FoundNotebook::Document, object->cell()->notebook()}, *object->cell(), object->number};
    if (cellRecord* const cell = FindReferredCell(named.get()))
        return {{FoundNotebook::Document, cell->notebook()}, cell};
    const FoundNotebook found = FindNotebookOf(named.get(), call, {.allowsProgram = true});
    if (found.kind == FoundNotebook::Nothing)
        throw NothingThere();
    cellRecord* const selected = found.isSelection ? FirstSelectedCell(*found.notebook) : nullptr;
    if (found.isSelection && !selected)
        throw NothingThere();
    return {found, selected};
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

sCellStyle* changed(sCellStyle* style, std::span<ExprObject const* const> rules, Notebook* notebook,
                    bool removes)
{
    StyleReading reading;
    reading.notebook = notebook;
    reading.remove = removes;
    sCellStyle* const result = ReadCellStyleFromExprs(rules, style, reading);
    return result ? result : style;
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
    const NMenuCommand option = OptionNumberFromName(name->text());
    if (option != NMenuCommand::None && (removes || rule.isRule()))
        SetOptionInScope(notebook, scope, option, removes ? nullptr : rule.part(2));
}

// What it does not take itself goes into a style around it.
void setBoxOptions(Box& box, std::span<ExprObject const* const> rules, Notebook& notebook)
{
    sCellStyle* const none = CellStyleWithoutValues(GetBaseCellStyle());
    RestyleBox(box, changed(none, rules, &notebook, false), nullptr);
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
    if (object.boxNumber) {
        Box* const box = removes ? nullptr : object.box();
        if (box && object.cell)
            setBoxOptions(*box, rules, object.cell->notebook());
    } else if (object.cell) {
        cellRecord& cell = *object.cell;
        CellListEdit(cell.notebook())
            .setStyle(cell, cell.styleName, changed(cell.cellStyle, rules, &cell.notebook(), removes));
    } else if (object.found.kind == FoundNotebook::Program) {
        ApplyGlobalOptionChanges(changed(GetGlobalCellStyle(), rules, nullptr, removes));
    } else if (object.found.kind == FoundNotebook::Session) {
        SetSessionCellStyle(changed(GetSessionCellStyle(), rules, nullptr, removes));
    } else {
        for (ExprObject const* const rule : rules)
            if (object.found.notebook)
                setInScope(*object.found.notebook, scope, *rule, removes);
    }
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
