#include "Notebook/Input/CompleteName.h"

#include "Boxes/EvaluationServices.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/CellStyles.h"
#include "Cells/EditCell.h"
#include "Editing/Selecting/CodeContext.h"
#include "Editing/Syntax/Abbreviations.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Everlasting.h"
#include "Foundation/Text/CharacterTable.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/EditingCommands.h"
#include "Notebook/Input/CaretPlace.h"
#include "Notebook/Notebook.h"
#include "Notebook/SelectionProtection.h"
#include "Options/CommandNumbers.h"
#include "Options/CommandTable.h"
#include "Platform/Menus/DesktopMenu.h"
#include "Platform/UserInterrupt.h"
#include "Resources/CharacterSyntax.h"
#include "Synaptor/LinkText.h"
#include "Text/Spelling/Spelling.h"

#include <algorithm>

namespace {

using Names = std::vector<std::u16string>;

Names& namesFromKernel()
{
    static Everlasting<Names> only;
    return *only;
}

// What was typed, and where. Menus and kernels take their time: it may be another text by the answer.
struct TypedName
{
    LiveRef<Cell> cell;
    ContentSelection::Range selected;
    CompletionContext context;
    std::u16string text;

    bool isStillThere() const
    {
        if (!cell)
            return false;
        NotebookSelection const& selection = cell->notebook().selection;
        if (!selection.content || selection.anchorCell != cell.get())
            return false;
        const ContentSelection::Range now = selection.content->range();
        return now.start == selected.start && now.end == selected.end;
    }
};

TypedName nameAtSelection(Notebook& notebook)
{
    NotebookSelection const& selection = notebook.selection;
    Cell& cell = *selection.anchorCell;
    TypedName typed{cell, selection.content->range(), {}, {}};
    const CellScope scope(cell);
    typed.context = scope.shown().completionContext(*selection.content);
    if (typed.context.kind == CompletionKind::None)
        return typed;
    const std::unique_ptr<ContentSelection> range = scope.shown().makeSelection();
    scope.shown().select(*range, typed.context.text.start, typed.context.text.end());
    typed.text = scope.shown().asText(TextUse::Plain, range.get());
    return typed;
}

void add(Names& names, std::string_view linkText)
{
    names.push_back(DecodeLinkText(linkText));
}

// Symbols and options. What stands in a context of its own is for the program's use.
void addSystemNames(Names& names, std::string_view start)
{
    const auto fits = [&](std::string_view name) {
        return name.starts_with(start) && name.find('`') == name.npos && name.find(':') == name.npos;
    };
    for (BuiltinSymbolRow const& row : BuiltinSymbolRows)
        if (fits(row.name))
            add(names, row.name);
    for (CommandOrOption option = firstCellProperty; option <= lastPublicStyleOption;
         option = CommandOrOption(option + 1))
        if (char const* const name = CommandName(option);
            name && CommandGroup(option) == CommandOrOption::None && fits(name))
            add(names, name);
}

void addCharacterNames(Names& names, std::string_view start)
{
    constexpr int characterCount = 0x10000;
    for (int character = 0; character < characterCount; ++character)
        if (std::string_view const name = CharacterNames()[Unicode(character)].name;
            !name.empty() && name.starts_with(start))
            add(names, name);
}

void addAliases(Names& names, Cell& cell, std::string_view start)
{
    const CellScope scope(cell);
    ForEachAbbreviation(StyleOption::InputAliases, cell.style(),
                        [&](std::string_view name, ExprObject const*) {
                            if (name.starts_with(start))
                                add(names, name);
                            return false;
                        });
    for (std::string_view const name : ShortNamesBeginning(start))
        add(names, name);
}

void addSuggestions(Names& names, TypedName const& typed)
{
    CellStyle* style = typed.cell->style();
    {
        const CellScope scope(*typed.cell);
        scope.shown().forEachSelectedStyle(*typed.cell->notebook().selection.content,
                                           [&](CellStyle* selected) { style = selected; });
    }
    std::ranges::copy(SuggestionsForWord(typed.text, style), std::back_inserter(names));
}

// Answers what was wrong; no message when the user has gone on without the names. Other kernels are started
// only for what the program doesn't know itself.
TextResource askKernel(Names& names, TypedName const& typed)
{
    EvaluationServices const& kernels = GetEvaluationServices();
    if (kernels.hasRunningEvaluation(typed.cell->notebook()))
        return TextResource::kernelIsBusy;
    if (!names.empty() && !IsForCalculator(*typed.cell) && !kernels.kernelForCell(*typed.cell))
        return TextResource::noKernelForRequest;
    namesFromKernel().clear();
    char const* const function = typed.context.kind == CompletionKind::FileName ? "FE`FlC" : "FE`FC";
    const EvaluationContext context(*typed.cell);
    PauseScope pause;
    const ExprRef answer = kernels.evaluateAndWait(
        context, MakeFunctionExpr(function, MakeStringExprFromUnicode(typed.text)).get(),
        CodeAuthor::Program);
    if (pause.hasInterrupted())
        return TextResource::noMessage;
    std::ranges::move(std::exchange(namesFromKernel(), {}), std::back_inserter(names));
    if (answer)
        return TextResource::noCompletions;
    const bool isStarting = typed.cell && kernels.kernelForCell(*typed.cell);
    return isStarting ? TextResource::kernelIsBusy : TextResource::noKernelForRequest;
}

// The message says why there are none.
Names namesFor(TypedName const& typed, TextResource& message)
{
    Names names;
    message = TextResource::noCompletions;
    const std::string start = EncodeLinkText(typed.text);
    switch (typed.context.kind) {
    case CompletionKind::Name:
        // Who writes f(x) has names of his own.
        if (!typed.cell->isOn(StyleOption::TraditionalFunctionNotation))
            addSystemNames(names, start);
        [[fallthrough]];
    case CompletionKind::FileName:
        message = askKernel(names, typed);
        break;
    case CompletionKind::NamedCharacter:
        addCharacterNames(names, start);
        break;
    case CompletionKind::Alias:
        addAliases(names, *typed.cell, start);
        break;
    case CompletionKind::Word:
        addSuggestions(names, typed);
        return names; // the best first
    case CompletionKind::None:
        break;
    }
    std::ranges::sort(names);
    names.erase(std::ranges::unique(names).begin(), names.end());
    return names;
}

std::u16string commonPart(Names const& names)
{
    std::u16string_view part = names.front();
    for (std::u16string_view const name : names)
        part = part.substr(0, std::size_t(std::ranges::mismatch(part, name).in1 - part.begin()));
    return std::u16string(part);
}

struct Completion
{
    std::u16string text; // empty when nothing is to be inserted
    bool isWhole = true;
};

std::u16string chooseFromMenu(Notebook& notebook, Names const& names)
{
    const CountedRef<DesktopMenu> menu = CountedRef<DesktopMenu>::make();
    for (std::u16string const& name : names)
        menu->appendItem(name);
    const int chosen = menu->popUpWhileTyping(PlaceBelowSelection(notebook), *notebook.window());
    return chosen > 0 && chosen <= int(names.size()) ? names[std::size_t(chosen - 1)] : std::u16string();
}

Completion choose(TypedName const& typed, Names const& names, CompletionChoice choice)
{
    if (names.size() == 1)
        return {names.front()};
    Notebook& notebook = typed.cell->notebook();
    if (choice == CompletionChoice::FromMenu && notebook.window())
        return {chooseFromMenu(notebook, names)};
    ReportError(TextResource::severalCompletions);
    std::u16string part = commonPart(names);
    const bool goesOn = part.size() > typed.text.size() && part.starts_with(typed.text);
    return {goesOn ? std::move(part) : std::u16string(), false};
}

bool insert(TypedName const& typed, Completion const& completion)
{
    return EditCell(typed.cell, UndoType::Single, [&](CellContent& content, ContentSelection& selection) {
        content.select(selection, typed.context.text.start, typed.context.text.end());
        content.typeText(selection, completion.text);
        if (completion.isWhole && typed.context.kind == CompletionKind::NamedCharacter)
            content.typeText(selection, u"]");
        if (completion.isWhole && typed.context.kind == CompletionKind::Alias)
            content.doCommand(selection, CommandOrOption::ShortNameDelimiter, 1);
        return true;
    });
}

// All of the name that the caret stands in.
TypedName goBehindName(Notebook& notebook)
{
    TypedName typed = nameAtSelection(notebook);
    if (notebook.selection.content->range().isCaret()) {
        DoEditingCommand(notebook, CommandOrOption::ExpandSelection, 1);
        TypedName whole = nameAtSelection(notebook);
        if (whole.context.kind == CompletionKind::Name && whole.text.starts_with(typed.text))
            typed = std::move(whole);
    }
    const int end = typed.context.text.end();
    SelectContent(notebook, *typed.cell, end, end);
    return typed;
}

bool refuse(TextResource message)
{
    ReportError(message);
    return false;
}

}

bool CompleteName(Notebook& notebook, CompletionChoice choice)
{
    if (!notebook.selection.content)
        return refuse(TextResource::nothingToComplete);
    if (IsSelectionProtected(notebook, SelectionChange::Edit))
        return false;
    const TypedName typed = nameAtSelection(notebook);
    if (typed.context.kind == CompletionKind::None || !typed.isStillThere())
        return refuse(TextResource::nothingToComplete);
    TextResource message = TextResource::noMessage;
    const Names names = namesFor(typed, message);
    if (message == TextResource::noMessage || !typed.isStillThere())
        return false;
    if (names.empty())
        return refuse(message);
    const Completion chosen = choose(typed, names, choice);
    return !chosen.text.empty() && typed.isStillThere() && insert(typed, chosen);
}

bool IsAliasOpen(Notebook const& notebook)
{
    NotebookSelection const& selection = notebook.selection;
    if (!selection.content)
        return false;
    const CellScope scope(*selection.anchorCell);
    return scope.shown().completionContext(*selection.content).kind == CompletionKind::Alias;
}

void TakeBackAlias(Notebook& notebook, std::u16string_view next)
{
    if (!IsAliasOpen(notebook))
        return;
    const TypedName typed = nameAtSelection(notebook);
    Names names;
    addAliases(names, *typed.cell, EncodeLinkText(typed.text + std::u16string(next)));
    if (typed.text.empty() || typed.text.find(u' ') != typed.text.npos || !names.empty())
        return;
    EditCell(typed.cell, UndoType::Typing, [&](CellContent& content, ContentSelection& selection) {
        content.select(selection, typed.context.text.start - 1, typed.context.text.end());
        content.typeText(selection, typed.text);
        return true;
    });
}

void AddCompletions(std::span<std::string const> names)
{
    for (std::string const& name : names)
        add(namesFromKernel(), name);
}

bool InsertCallTemplate(Notebook& notebook)
{
    if (!notebook.selection.content)
        return refuse(TextResource::noSelectionForTemplate);
    if (IsSelectionProtected(notebook, SelectionChange::Edit))
        return false;
    if (nameAtSelection(notebook).context.kind != CompletionKind::Name)
        return refuse(TextResource::notSymbolForTemplate);
    if (GetEvaluationServices().hasRunningEvaluation(notebook))
        return refuse(TextResource::kernelIsBusy);
    const TypedName typed = goBehindName(notebook);
    // It writes the template itself.
    const EvaluationContext context(*typed.cell);
    const ExprRef call = MakeFunctionExpr("FE`FT", MakeStringExprFromUnicode(typed.text));
    return GetEvaluationServices().evaluateAndWait(context, call.get(), CodeAuthor::Program) ||
           refuse(TextResource::noKernelForTemplate);
}
