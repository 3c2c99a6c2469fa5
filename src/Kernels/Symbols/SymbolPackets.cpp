#include "Kernels/Symbols/SymbolPackets.h"

#include "Cells/Layout/CellLayout.h"
#include "Foundation/InternedStrings.h"
#include "Kernels/Packets/PacketCall.h"
#include "Kernels/Symbols/ArgumentTemplates.h"
#include "Kernels/Symbols/SymbolTable.h"
#include "Notebook/NotebookWindows.h"
#include "Options/CellStyle.h"
#include "Options/Dynamic/OptionTriggers.h"
#include "Options/PacketNumbers.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/DesktopWindow.h"

#include <algorithm>
#include <iterator>
#include <string_view>
#include <utility>

namespace {

constexpr std::string_view GlobalContext = "Global`";

char const* interned(ExprObject const* name)
{
    if (!name || !name->text())
        throw PacketError{""};
    return InternText(name->text());
}

ExprObject const& listOf(ExprObject const* expression, int least = 0, int most = -1)
{
    const bool isFitting = expression && expression->isList() && expression->length() >= least &&
                           (most < 0 || expression->length() <= most);
    if (!isFitting)
        throw PacketError{""};
    return *expression;
}

template <class Visit>
void forEachPart(ExprObject const& list, Visit const& visit)
{
    for (int i = 1; i <= list.length(); ++i)
        visit(list.part(i));
}

// One name, or a list of them.
template <class Visit>
void forEachName(ExprObject const* names, Visit const& visit)
{
    if (!names)
        return;
    if (names->isString())
        visit(interned(names));
    else
        forEachPart(listOf(names), [&](ExprObject const* name) { visit(interned(name)); });
}

SymbolTable& symbolsOf(PacketCall const& call)
{
    std::unique_ptr<SymbolTable>& symbols = call.kernel->symbols;
    if (!symbols)
        symbols = std::make_unique<SymbolTable>();
    return *symbols;
}

// Code that shows is styled by what is known now.
void restyle(SymbolTable const& symbols)
{
    GetOptionTriggers().fire(&symbols.trigger);
    for (DesktopWindow* const window : MatchingWindows(NotebookWindows | PaletteWindows))
        for (Cell& cell : window->notebook()->cells) {
            if (!cell.content)
                continue;
            char const* const category = GetCellStyleString(cell.style(), StyleOption::LanguageCategory);
            if (!category || std::string_view(category) != "Quorvelline" ||
                !cell.isOn(StyleOption::ShowAutoStyles))
                continue;
            if (cell.laidOutGeneration)
                FormatCellAnew(cell);
            else
                cell.formatsAnew = true; // when it is laid out
        }
}

bool isThere(SymbolTable const& symbols, char const* context, char const* name)
{
    return symbols.find(std::string(context) + name, context) != nullptr;
}

// True when it is told something new.
bool setKnown(SymbolTable& symbols, char const* context, char const* name, bool isKnown)
{
    const bool isNew = !isThere(symbols, context, name);
    return std::exchange(symbols.at(context, name).isKnown, isKnown) != isKnown || isNew;
}

// {context, defined, removed, known, defined again}, each of them names.
bool readContextEntry(SymbolTable& symbols, ExprObject const& entry)
{
    char const* const context = interned(entry.part(1));
    const bool isGlobal = context == GlobalContext;
    bool hasChanged = false;
    forEachName(entry.part(2), [&](char const* name) {
        if (!isThere(symbols, context, name))
            hasChanged |= setKnown(symbols, context, name, !isGlobal);
    });
    forEachName(entry.part(3), [&](char const* name) {
        symbols.remove(context, name);
        hasChanged = true;
    });
    forEachName(entry.part(4),
                [&](char const* name) { hasChanged |= setKnown(symbols, context, name, true); });
    forEachName(entry.part(5),
                [&](char const* name) { hasChanged |= setKnown(symbols, context, name, !isGlobal); });
    return hasChanged;
}

// Empty for anything but a list of strings.
SymbolTable::ContextPath pathOf(ExprObject const& expression)
{
    SymbolTable::ContextPath path;
    for (int i = 1; expression.isList() && i <= expression.length(); ++i) {
        if (!expression.part(i)->isString())
            return {};
        path.emplace_back(expression.text(i));
    }
    return path;
}

void updateContexts(PacketCall& call)
{
    SymbolTable& symbols = symbolsOf(call);
    const std::string context = call.text();
    bool hasChanged = symbols.setPath(context, pathOf(*call.argument()));
    const ExprRef entries = call.argument();
    forEachPart(listOf(entries.get()), [&](ExprObject const* entry) {
        hasChanged |= readContextEntry(symbols, listOf(entry, 2, 5));
    });
    if (hasChanged)
        restyle(symbols);
}

void setContexts(PacketCall& call)
{
    call.kernel->symbols = nullptr;
    updateContexts(call);
}

// {{context, {entry…}}…}: each function of a context.
template <class Visit>
void forEachFunction(PacketCall& call, Visit const& visit)
{
    SymbolTable& symbols = symbolsOf(call);
    const ExprRef contexts = call.argument();
    forEachPart(listOf(contexts.get()), [&](ExprObject const* entry) {
        char const* const context = interned(listOf(entry, 2, 2).part(1));
        forEachPart(listOf(entry->part(2)),
                    [&](ExprObject const* function) { visit(symbols, context, function); });
    });
    restyle(symbols);
}

std::vector<char const*> namesOf(ExprObject const& list)
{
    std::vector<char const*> names;
    forEachPart(list, [&](ExprObject const* name) { names.push_back(interned(name)); });
    return names;
}

int positionOf(ExprObject const* expression)
{
    return expression && expression->isMachineInteger() ? expression->integerValue() : -1;
}

ArgumentSelection selectionOf(ExprObject const& expression, ArgumentSelection const& present)
{
    constexpr std::pair<std::string_view, ArgumentSelection> named[] = {
        {"All", {1, -1}}, {"None", {0, 0}}, {"First", {1, 1}}, {"Odd", {-1, 1}}, {"Even", {-1, 2}}};
    if (expression.isMachineInteger())
        return {expression.integerValue(), expression.integerValue()};
    if (expression.isListOf(1))
        return {expression.partInteger(1), expression.partInteger(1)};
    if (expression.isListOf(2))
        return {expression.partInteger(1), expression.partInteger(2)};
    for (auto const& [name, selection] : named)
        if (expression.text() && name == expression.text())
            return selection;
    return present;
}

ScopingKind scopingOf(std::string_view word)
{
    if (word == "True" || word == "Dynamic")
        return ScopingKind::Dynamic;
    return word == "False" || word == "Lexical" ? ScopingKind::Lexical : ScopingKind::None;
}

bool readVariableKind(ExprObject const* word, VariableKind& kind)
{
    using enum VariableKind;
    constexpr std::pair<std::string_view, VariableKind> named[] = {
        {"VariableList", VariableList},
        {"Solve", VariableList},
        {"VariableOrRange", VariableOrRange},
        {"Integrate", VariableOrRange},
        {"D", VariableOrRange},
        {"Iterator", Iterator},
        {"Table", Iterator},
        {"LimitSpecification", LimitSpecification},
        {"Limit", LimitSpecification},
        {"Differential", Differential},
        {"IntegralSign", Differential},
        {"RangeSpecification", RangeSpecification},
        {"Plot", RangeSpecification},
        {"ManipulateSpecification", ManipulateSpecification},
        {"Manipulate", ManipulateSpecification},
        {"SumOrProduct", SumOrProduct},
        {"SumSign", SumOrProduct},
    };
    auto const found = std::ranges::find(named, std::string_view(interned(word)),
                                         &std::pair<std::string_view, VariableKind>::first);
    if (found == std::end(named))
        return false;
    kind = found->second;
    return true;
}

// {kind, positions, scoping}
void readVariables(FunctionInfo& info, ExprObject const& variables)
{
    if (!variables.isList() || variables.length() < 2)
        return;
    readVariableKind(variables.part(1), info.variableKind);
    ExprObject const& positions = *variables.part(2);
    if (positions.isMachineInteger()) {
        info.variableFirst = 1;
        info.variableLast = positions.integerValue();
    } else if (positions.isListOf(1) || positions.isListOf(2)) {
        info.variableFirst = positionOf(positions.part(1));
        info.variableLast = positionOf(positions.part(positions.length()));
    }
    info.scoping = variables.length() > 2 ? scopingOf(interned(variables.part(3))) : ScopingKind::Dynamic;
}

// {name, template, options, variables, tests}; a symbol stands for what is not said.
void setInformation(PacketCall& call)
{
    forEachFunction(call, [](SymbolTable& symbols, char const* context, ExprObject const* function) {
        char const* const name = interned(listOf(function, 2, 5).part(1));
        FunctionInfo& info = symbols.at(context, name);
        info.isKnown = true;
        const auto part = [&](int i) { return i <= function->length() ? function->part(i) : nullptr; };
        if (part(2) && !part(2)->isSymbol())
            info.arguments = ReadArgumentTemplate(listOf(part(2)), std::string(context) + name);
        if (part(3) && !part(3)->isSymbol())
            info.optionNames = namesOf(listOf(part(3)));
        if (part(4) && !part(4)->isSymbol())
            readVariables(info, *part(4));
        if (part(5))
            info.tests = selectionOf(*part(5), info.tests);
    });
}

// {name, tests, scoping, kind, first, last}
void addVariableDefining(PacketCall& call)
{
    forEachFunction(call, [](SymbolTable& symbols, char const* context, ExprObject const* function) {
        FunctionInfo& info = symbols.at(context, interned(listOf(function, 6, 6).part(1)));
        info.tests = selectionOf(*function->part(2), info.tests);
        info.scoping = scopingOf(interned(function->part(3)));
        if (!readVariableKind(function->part(4), info.variableKind))
            info.scoping = ScopingKind::None;
        info.variableFirst = positionOf(function->part(5));
        info.variableLast = positionOf(function->part(6));
    });
}

void addSideEffectGraphics(PacketCall& call)
{
    forEachFunction(call, [](SymbolTable& symbols, char const* context, ExprObject const* function) {
        symbols.at(context, interned(function)).drawsAsSideEffect = true;
    });
}

void addTemplates(PacketCall& call)
{
    forEachFunction(call, [](SymbolTable& symbols, char const* context, ExprObject const* function) {
        if (!function->isListOf(2) || !function->part(2)->isList())
            throw PacketError{std::string("Badly formed function template list for context ") + context};
        char const* const name = interned(function->part(1));
        FunctionInfo& info = symbols.at(context, name);
        info.isKnown = true;
        info.arguments = ReadArgumentTemplate(*function->part(2), std::string(context) + name);
    });
}

void addOptionNames(PacketCall& call)
{
    forEachFunction(call, [](SymbolTable& symbols, char const* context, ExprObject const* function) {
        FunctionInfo& info = symbols.at(context, interned(listOf(function, 2, 2).part(1)));
        info.isKnown = true;
        info.optionNames = namesOf(listOf(function->part(2)));
    });
}

constexpr PacketHandler Handlers[] = {
    {PacketCommand::SetKernelSymbolContexts, setContexts, 3},
    {PacketCommand::UpdateKernelSymbolContexts, updateContexts, 3},
    {PacketCommand::SetFunctionInformation, setInformation, 1},
    {PacketCommand::AddVariableDefiningFunctions, addVariableDefining, 1},
    {PacketCommand::AddUsedToGenerateSideEffectGraphicsFunctions, addSideEffectGraphics, 1},
    {PacketCommand::AddFunctionTemplateInformationToFunctions, addTemplates, 1},
    {PacketCommand::AddOptionInformationToFunctions, addOptionNames, 1},
};

}

void InitSymbolPackets()
{
    AddPacketHandlers(Handlers);
}
