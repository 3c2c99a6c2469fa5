#include "Notebook/OptionCommands.h"

#include "Expressions/MakeExpr.h"
#include "Notebook/CellCommands.h"
#include "Notebook/Notebook.h"
#include "Notebook/NotebookCommands.h"
#include "Notebook/StyleCommands.h"
#include "Notebook/StyleDefinitions.h"
#include "Options/CommandNumbers.h"
#include "Options/CommandTable.h"
#include "Options/Font.h"
#include "Platform/Dialogs/ChooserDialog.h"

#include <algorithm>
#include <array>
#include <string_view>

namespace {

bool setStyle(Notebook& notebook, CommandRecord const& record)
{
    return record.argument && SetSelectionStyle(notebook, record.argument.get(), record.scope);
}

// Null for an option that holds others, which have values of their own.
ExprObject const* writtenValue(CellStyle const* style, CommandOrOption option)
{
    OptionValue const* const value = CellStyleOptionValue(style, option);
    return value ? value->written() : nullptr;
}

// The option of each style as it is written; null when they differ.
ExprObject const* commonValue(std::vector<CellStyle*> const& styles, CommandOrOption option)
{
    ExprObject const* common = nullptr;
    for (CellStyle const* const style : styles) {
        ExprObject const* const value = writtenValue(style, option);
        if (common && common != value)
            return nullptr;
        common = value;
    }
    return common;
}

bool isTrue(ExprObject const* value)
{
    return value && value->isSymbol() && std::string_view(value->text()) == "True";
}

// Some have further values.
bool isOnOrOff(CommandOrOption option)
{
    int value = 0;
    return CommandValueClass(option) == OptionClass::Boolean ||
           (CommandValueFromKeyword(option, "True", value) &&
            CommandValueFromKeyword(option, "False", value));
}

struct UsualSizes
{
    CommandOrOption option;
    std::initializer_list<double> sizes;
};
constexpr UsualSizes SteppedSizes[] = {
    {CommandOrOption::FontSize, {9, 10, 11, 12, 14, 16, 18, 24, 36, 48, 72}},
    {CommandOrOption::Magnification, {0.5, 0.75, 1, 1.25, 1.5, 2, 3}}};

// Null for any command but Larger and Smaller.
UsualSizes const* steppedSizes(CommandRecord const& record)
{
    const bool isStep = record.argument && (record.keyword() == "Larger" || record.keyword() == "Smaller");
    auto const* const sizes = std::ranges::find(SteppedSizes, record.command, &UsualSizes::option);
    return isStep && sizes != std::end(SteppedSizes) ? sizes : nullptr;
}

double steppedSize(std::initializer_list<double> const& sizes, double size, bool isLarger)
{
    if (isLarger) {
        auto const next = std::ranges::upper_bound(sizes, size);
        return next == sizes.end() ? size : *next;
    }
    auto const next = std::ranges::lower_bound(sizes, size);
    return next == sizes.begin() ? size : *(next - 1);
}

// The set of keywords with that one in it, or without it when it was there.
ExprRef withKeywordTurned(ExprObject const* present, char const* word)
{
    std::vector<ExprRef> words;
    bool wasThere = false;
    for (int i = 1; present && present->isList() && i <= present->length(); ++i) {
        char const* const text = present->part(i)->text();
        const bool isSame = text && std::string_view(text) == word;
        wasThere |= isSame;
        if (!isSame)
            words.emplace_back(present->part(i));
    }
    if (!wasThere)
        words.push_back(MakeStringExpr(word));
    return MakeListExpr(std::span<ExprRef>(words));
}

// What is there again after the second use of a command; null where it says the same as the first.
ExprRef plainValueOf(CommandOrOption option)
{
    if (option == CommandOrOption::FontWeight || option == CommandOrOption::FontSlant)
        return MakeStringExpr("Plain");
    // False would forbid a break.
    return option == CommandOrOption::PageBreakAbove ? MakeSymbolExpr("Automatic") : nullptr;
}

// What the command stands for: an option that holds already is turned back, a Boolean without a value is
// turned over. Null takes the option away.
ExprRef valueFor(Notebook& notebook, CommandRecord const& record)
{
    const std::string_view word = record.keyword();
    const std::vector<CellStyle*> styles = StylesInScope(notebook, record.scope);
    ExprObject const* const present = commonValue(styles, record.command);
    if ((!record.argument || word == "Toggle") && isOnOrOff(record.command))
        return MakeSymbolExpr(isTrue(present) ? "False" : "True");
    if (word == "Inherited" || !record.argument)
        return nullptr;
    if (CommandValueClass(record.command) == OptionClass::BitSet && record.argument->text())
        return withKeywordTurned(present, record.argument->text());
    if (UsualSizes const* const stepped = styles.empty() ? nullptr : steppedSizes(record)) {
        ExprObject const* const size = writtenValue(styles.front(), record.command);
        return MakeRealExpr(steppedSize(stepped->sizes, size ? size->realValue() : 0, word == "Larger"));
    }
    if (present && record.argument == present)
        if (ExprRef plain = plainValueOf(record.command))
            return plain;
    return record.argument;
}

// The user picks one, beginning with what the selection has. Null when he gives up.
ExprRef askForColor(Notebook& notebook, CommandRecord const& record)
{
    const std::vector<CellStyle*> styles = StylesInScope(notebook, record.scope);
    RGBColor color;
    if (!styles.empty())
        color = record.command == CommandOrOption::Background
                    ? TypedColorToRGBColor(styles.front()->font->background)
                    : styles.front()->font->color;
    const bool isPicked = PickColorWithDialog(color, notebook.window());
    return isPicked ? TypedColorToExpr(TypedColor(color)) : nullptr;
}

// Three options are commands of their own in menus, two of them for the notebook alone.
CommandRecord asOption(CommandRecord record)
{
    const bool isForNotebook = record.command == CommandOrOption::MagnificationCommand ||
                               record.command == CommandOrOption::ShowPageBreaksCommand;
    if (record.command < firstCellProperty)
        record.command = OptionNumberFromName(CommandName(record.command));
    // What only notebooks have is theirs, whatever is selected.
    const StyleOption option = CommandStyleOption(record.command);
    const bool isOfNotebook = int(option) && StyleLevel(StyleOptionLevel(option)) == StyleLevel::Notebook;
    if (isForNotebook || (isOfNotebook && record.scope <= OptionScope::SelectionCell))
        record.scope = OptionScope::NotebookDefault;
    return record;
}

// A page break between two cells is that of the lower one, not of one that may never be typed.
Cell* cellBelowPageBreak(Notebook const& notebook, CommandRecord const& record)
{
    const bool isBreak = record.command == CommandOrOption::PageBreakAbove && record.argument;
    return isBreak && notebook.selection.isGap() ? PlaceForNewCell(notebook) : nullptr;
}

bool setOption(Notebook& notebook, CommandRecord const& command)
{
    const CommandRecord record = asOption(command);
    if (Cell* const below = cellBelowPageBreak(notebook, record)) {
        SelectBracket(notebook, *below);
        return SetOptionInScope(notebook, record.scope, record.command, record.argument.get());
    }
    if (record.command == CommandOrOption::DefaultNaturalLanguage && record.argument &&
        record.scope == OptionScope::NotebookDefault) {
        SetOwnDocumentStyle(notebook,
                            SetCellStyleExpr(OwnDocumentStyle(notebook), StyleOption::DefaultNaturalLanguage,
                                             record.argument.get()));
        return true;
    }
    if (UsualSizes const* const stepped = steppedSizes(record);
        stepped && record.command == CommandOrOption::FontSize && record.scope == OptionScope::Selection &&
        StepSelectedSizes(notebook, [&](double size) {
            return steppedSize(stepped->sizes, size, record.keyword() == "Larger");
        }))
        return true;
    const bool isColor =
        record.command == CommandOrOption::FontColor || record.command == CommandOrOption::Background;
    if (record.argument || !isColor)
        return SetOptionInScope(notebook, record.scope, record.command, valueFor(notebook, record).get());
    const LiveRef<Notebook> open = notebook;
    const ExprRef chosen = askForColor(notebook, record);
    return open && chosen && SetOptionInScope(notebook, record.scope, record.command, chosen.get());
}

bool setPlainFace(Notebook& notebook, CommandRecord const& record)
{
    constexpr CommandOrOption options[] = {CommandOrOption::FontWeight, CommandOrOption::FontSlant,
                                           CommandOrOption::FontVariations};
    return RemoveOptionsInScope(notebook, record.scope, options);
}

ItemMark markFor(std::ptrdiff_t count, std::ptrdiff_t all)
{
    return count == 0 ? ItemMark::None : count == all ? ItemMark::On : ItemMark::Mixed;
}

// Named styles count for whole cells.
ItemMark markOfStyle(CommandCall const& call)
{
    if (!call.notebook())
        return ItemMark::None;
    const std::vector<Cell*> cells = SelectedCells(*call.notebook());
    const auto hasStyle = [&](Cell const* cell) {
        return cell->styleName && cell->styleName == call.record.keyword();
    };
    return markFor(std::ranges::count_if(cells, hasStyle), std::ssize(cells));
}

bool isSameValue(ExprObject const* first, ExprObject const* second)
{
    const bool areNumbers = first && second && first->isNumber() && second->isNumber();
    return areNumbers ? first->realValue() == second->realValue() : ExprRef(first) == second;
}

bool hasKeyword(ExprObject const* set, char const* word)
{
    for (int i = 1; set && set->isList() && i <= set->length(); ++i)
        if (char const* const text = set->part(i)->text(); text && std::string_view(text) == word)
            return true;
    return false;
}

ItemMark markOfOption(CommandCall const& call)
{
    if (!call.notebook())
        return ItemMark::None;
    const CommandRecord record = asOption(call.record);
    const std::vector<CellStyle*> styles = StylesInScope(*call.notebook(), record.scope);
    const auto holds = [&](CellStyle const* style) {
        ExprObject const* const value = writtenValue(style, record.command);
        if (CommandValueClass(record.command) == OptionClass::BitSet && record.argument &&
            record.argument->text())
            return hasKeyword(value, record.argument->text());
        const bool isNamed = record.argument && record.keyword() != "Toggle";
        return isNamed ? isSameValue(record.argument.get(), value) : isTrue(value);
    };
    return markFor(std::ranges::count_if(styles, holds), std::ssize(styles));
}

const CommandHandler Handlers[] = {
    {CommandOrOption::Style, OnNotebook<setStyle>, nullptr, markOfStyle},
    {CommandOrOption::PlainFace, OnNotebook<setPlainFace>},
    {{CommandOrOption::ShowPageBreaksCommand, CommandOrOption::MagnificationCommand},
     OnNotebook<setOption>,
     nullptr,
     markOfOption},
    {CommandOrOption::EvaluatorCommand, OnNotebook<setOption>, nullptr, markOfOption},
    {{firstPublicStyleOption, lastPublicStyleOption}, OnNotebook<setOption>, nullptr, markOfOption},
};

}

void InitOptionCommands()
{
    AddCommandHandlers(Handlers);
}
