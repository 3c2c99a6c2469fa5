#include "Notebook/StyleCommands.h"

#include "Boxes/Box.h"
#include "Cells/CellContent.h"
#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Cells/CellStyles.h"
#include "Cells/EditCell.h"
#include "Cells/Typeset/BoxSelection.h"
#include "Editing/Selection.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Files/ReadCell.h"
#include "Files/WriteCell.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/CellCommands.h"
#include "Notebook/CellGroups.h"
#include "Notebook/CellListEdit.h"
#include "Notebook/CommandProgress.h"
#include "Notebook/Notebook.h"
#include "Notebook/SelectionProtection.h"
#include "Notebook/ShownNumbers.h"
#include "Notebook/StyleDefinitions.h"
#include "Options/CommandNumbers.h"
#include "Options/CommandTable.h"
#include "Options/Font.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/StyleRules.h"
#include "Options/Styles/StyleSheet.h"
#include "Options/Values/OptionStyles.h"
#include "Synaptor/Handles.h"
#include "Text/StyledText.h"

#include <algorithm>
#include <array>
#include <functional>
#include <utility>

namespace {

using StyleChange = std::function<CellStyle*(CellStyle* style)>;

constexpr char const* BaseOfNamedStyles = "Notebook";

CellStyle* withOption(CellStyle* style, Notebook& notebook, CommandOrOption option, ExprObject const* value)
{
    const StyleReading reading{notebook, CommandGroup(option), !value};
    const ExprRef rule = MakeRuleExpr(MakeSymbolExpr(CommandOwnName(option)),
                                      value ? ExprRef(value) : MakeSymbolExpr("Inherited"));
    ExprObject const* const rules = rule.get();
    CellStyle* const changed = ReadCellStyleFromExprs({&rules, 1}, style, reading);
    return changed ? changed : style;
}

CellStyle* withRules(CellStyle* style, Notebook& notebook, std::span<ExprObject const* const> rules)
{
    CellStyle* const changed = ReadCellStyleFromExprs(rules, style, {notebook});
    return changed ? changed : style;
}

bool isAtGap(NotebookSelection const& selection)
{
    return selection.isGap() || selection.type == NotebookSelection::EmptyNotebook;
}

bool refuse(TextResource message)
{
    ReportError(message);
    return false;
}

bool changeContent(Notebook& notebook, StyleChange const& change, char const* name)
{
    if (IsSelectionProtected(notebook, SelectionChange::Edit))
        return false;
    return EditCell(*notebook.selection.anchorCell, UndoType::Single,
                    [&](CellContent& content, ContentSelection& selection) {
                        CellStyle* const options =
                            change ? change(CellStyleWithNothingSet(GetBaseCellStyle())) : nullptr;
                        return content.applyStyle(selection, options, name);
                    });
}

CellStyle* styleThatSets(std::span<const CommandOrOption> options)
{
    CellStyle* style = CellStyleWithNothingSet(GetBaseCellStyle());
    for (const CommandOrOption option : options)
        style = MarkCellStyleOption(style, option, true);
    return style;
}

// What is selected looks in that as its surroundings do again.
bool removeFromContent(Notebook& notebook, std::span<const CommandOrOption> options)
{
    NotebookSelection const& selection = notebook.selection;
    Cell& cell = *selection.anchorCell;
    CellStyle const* const removed = styleThatSets(options);
    // At a caret nothing changes yet.
    if (selection.content->range().isCaret()) {
        const CellScope scope(cell);
        scope.shown().removeStyle(*selection.content, removed);
        return true;
    }
    return !IsSelectionProtected(notebook, SelectionChange::Edit) &&
           EditCell(cell, UndoType::Single, [&](CellContent& content, ContentSelection& place) {
               content.removeStyle(place, removed);
               return true;
           });
}

// What is typed next at the caret looks like that. False where the content can't keep it.
bool changeTypingStyle(Notebook& notebook, StyleChange const& change)
{
    const CellScope scope(*notebook.selection.anchorCell);
    return scope.shown().applyStyle(*notebook.selection.content,
                                    change(CellStyleWithNothingSet(GetBaseCellStyle())), nullptr);
}

// Whether words in it say something about these by themselves. Formulas keep what makes them readable.
bool hasOtherWords(Cell& cell, CellStyle const* options)
{
    // Of thousands of cells that nobody has read yet most hold plain words.
    if (const std::string_view unread = cell.unreadText();
        !unread.empty() && unread.find("TextData") == unread.npos)
        return false;
    const CellScope scope(cell);
    StyledText const* const text = scope.shown().styledText();
    return text && !cell.isOn(StyleOption::Evaluatable) &&
           std::ranges::any_of(text->runs().all(), [&](TextRun const& run) {
               return run.style && CellStyleWithoutOptions(run.style, options) != run.style;
           });
}

void removeFromWords(CellListEdit& edit, Cell& cell, CellStyle const* options)
{
    const CellOwner changed = DuplicateUnchanged(cell, cell.notebook());
    RemoveStylesFromCell(*changed, options);
    edit.setContent(cell, ParseStringToExpr(WriteCellText(*changed))->part(1));
}

// No sheet below says the rest about a style of the user's own, as one did about the former style.
void sayWhatSheetsBelowSay(Cell& definition, char const* name, char const* formerName)
{
    Notebook& notebook = definition.notebook();
    StyleSheet* const below = ShowsDefinitions(notebook) ? notebook.styleSheet() : nullptr;
    CellStyle* const said =
        below && !below->namedValues(name, nullptr) ? below->namedValues(formerName, nullptr) : nullptr;
    if (said) // one key gives one style
        SetOwnCellStyle(
            definition,
            CombineCellStyles(nullptr, MarkCellStyleOption(said, StyleOption::MenuCommandKey, false),
                              definition.ownStyle(), nullptr, StyleCombination::BothValues, false));
}

// A label and a counter that are called like the style get the new name, too.
void renameLabelAndCounter(Cell& definition, std::string const& name, std::string const& formerName)
{
    const std::array before = {MakeStringExpr(formerName), MakeStringExpr(formerName + " ")},
                     after = {MakeStringExpr(name), MakeStringExpr(name + " ")};
    CellStyle* style = definition.ownStyle();
    for (const StyleOption option :
         {StyleOption::CellDingbat, StyleOption::CellFrameLabels, StyleOption::CounterIncrements})
        if (CellStyleSetsOption(style, option))
            style = SetCellStyleValue(
                style, option, ExprReplaceAll(ExprRef(GetCellStyleExpr(style, option)), before, after).get());
    SetOwnCellStyle(definition, style);
}

// The same definition of another style. A reference to a sheet has no name.
CellOwner definitionNamed(char const* name, Cell& cell)
{
    const ExprRef written = ParseStringToExpr(WriteCellText(cell));
    const ExprRef data = written->isCallOf("Cell") ? ExprRef(written->part(1)) : nullptr;
    if (!data || !data->isCallOf("StyleData") || data->length() == 0 || data->part(1)->isRule())
        return nullptr;
    const ExprRef renamed = ExprReplacePart(written, 1, ExprReplacePart(data, 1, MakeStringExpr(name)));
    const SYLinkHandle link(SYLoopbackOpen(ExprLinkEnvironment()));
    CellOwner made =
        renamed->putToLink(link.get()) ? ReadCellFromExpression(link.get(), cell.notebook()) : nullptr;
    char const* const formerName = data->text(1);
    if (made && data->length() == 1 && formerName)
        sayWhatSheetsBelowSay(*made, name, formerName);
    if (made && formerName)
        renameLabelAndCounter(*made, name, formerName);
    return made;
}

bool defineStyle(Notebook& notebook, char const* name)
{
    if (IsSelectionProtected(notebook, SelectionChange::Edit))
        return false;
    const LiveRef<Cell> made = InsertCellAtSelection(notebook, NewStyleDefinition(notebook, name));
    SelectCells(notebook, std::span(&made, 1));
    return true;
}

// What a kernel has said about an input, which is none any more. Results stay: they can be wanted alone.
void removeMessages(CellListEdit& edit, Cell& formerInput)
{
    if (CellStyleSetsOption(formerInput.ownStyle(), StyleOption::EmphasizeSyntaxErrors))
        edit.setStyle(formerInput, formerInput.styleName,
                      MarkCellStyleOption(formerInput.ownStyle(), StyleOption::EmphasizeSyntaxErrors, false));
    Cell* next = formerInput.node().next;
    while (next && next->isOn(StyleOption::GeneratedCell)) {
        Cell& said = *std::exchange(next, next->node().next);
        if (said.styleName == InternText("Message") && said.isOn(StyleOption::Deletable))
            edit.remove(said);
    }
}

bool changeCells(Notebook& notebook, StyleChange const& change, std::vector<Cell*> const& cells,
                 char const* name = nullptr)
{
    if (name && !change && IsBelowStyleDefinition(notebook))
        return defineStyle(notebook, name);
    if (isAtGap(notebook.selection)) {
        Cell& cell = MakeProspectiveCell(notebook);
        if (name)
            SetCellStyleName(cell, name);
        if (change)
            SetOwnCellStyle(cell, change(cell.ownStyle()));
        return true;
    }
    if (cells.empty())
        return refuse(TextResource::noTargetForChange);
    // Another style may make another content.
    if (IsSelectionProtected(notebook, name ? SelectionChange::Edit : SelectionChange::Options))
        return false;
    if (name && !change && StartCellOnNewLine(notebook, name))
        return true;
    std::vector<LiveRef<Cell>> chosen;
    std::vector<Cell*> formerInputs;
    bool hasOthers = false;
    const ReferredNumbers numbers(name ? cells : std::vector<Cell*>());
    CellListEdit edit(notebook);
    CommandProgress progress(cells.size());
    for (Cell* const cell : cells) {
        if (!progress.goesOn())
            break;
        if (name && cell->type == CellType::StyleData) {
            CellOwner renamed = definitionNamed(name, *cell);
            hasOthers |= bool(renamed);
            chosen.emplace_back(renamed ? edit.replace(*cell, std::move(renamed)) : *cell);
            continue;
        }
        chosen.emplace_back(*cell);
        // A name that was chosen stands alone, whatever others the cell had.
        CellStyle* const own =
            name ? MarkCellStyleOption(cell->ownStyle(), StyleOption::StyleNames, false) : cell->ownStyle();
        const CellType before = cell->type;
        const bool wasInput = cell->isOn(StyleOption::Evaluatable);
        const bool isWritten = name && !change && !cell->isOn(StyleOption::GeneratedCell);
        edit.setStyle(*cell, name ? name : cell->styleName, change ? change(own) : own);
        if (isWritten)
            KeepResult(*cell); // it only looks like one
        if (cell->type != before && !cell->label.empty() && cell->isOn(StyleOption::CellLabelAutoDelete))
            edit.setLabel(*cell, {}); // what it names is no input or output any more
        if (name && wasInput && !cell->isOn(StyleOption::Evaluatable))
            formerInputs.push_back(cell);
    }
    for (Cell* const cell : formerInputs)
        removeMessages(edit, *cell);
    numbers.follow(notebook, edit);
    if (hasOthers)
        SelectCells(notebook, chosen);
    return true;
}

// What the notebook says about the styles of the selected cells, or about the one that these stand on.
bool changeDefinitions(Notebook& notebook, StyleChange const& change, char const* base)
{
    std::vector<char const*> names;
    for (Cell const* const cell : SelectedCells(notebook))
        if (char const* const name = cell->styleName ? (base ? base : cell->styleName) : nullptr;
            name && std::ranges::find(names, name) == names.end())
            names.push_back(name);
    if (names.empty())
        return refuse(TextResource::noTargetForChange);
    if (IsSelectionProtected(notebook, SelectionChange::Edit))
        return false;
    ChangeNotebookStyles(notebook, names, [&](char const*, CellStyle* defined) { return change(defined); });
    return true;
}

bool changeNotebook(Notebook& notebook, StyleChange const& change)
{
    CellListEdit(notebook).setNotebookStyle(change(notebook.ownStyle()));
    return true;
}

}

bool IsBelowStyleDefinition(Notebook const& notebook)
{
    Cell const* const next = PlaceForNewCell(notebook);
    Cell const* const above = next ? next->node().previous : notebook.cells.last();
    return isAtGap(notebook.selection) && above && above->type == CellType::StyleData;
}

static bool isPartSelected(Notebook const& notebook)
{
    return notebook.selection.content && !notebook.selection.content->range().isCaret();
}

namespace {

double fontSizeOf(CellStyle const* style)
{
    OptionValue const* const size = CellStyleOptionValue(style, CommandOrOption::FontSize);
    return size && size->written() ? size->written()->realValue() : 0;
}

CellStyle* withFontSize(CellStyle* style, Notebook& notebook, double size)
{
    return withOption(style, notebook, CommandOrOption::FontSize, MakeRealExpr(size).get());
}

// Of a text those stretches of the selection that the function means, of a formula all of it.
void stepSizes(CellContent& content, ContentSelection& selection, Notebook& notebook, SizeStep const& step,
               std::function<bool(TextRun const&)> const& isMeant)
{
    const ContentSelection::Range all = selection.range();
    std::vector<ContentSelection::Range> parts;
    if (StyledText const* const text = content.styledText()) {
        FormatRuns const& runs = text->runs();
        for (int i = runs.indexAt(all.start); i < runs.count() && runs[i].start < all.end; ++i)
            if (isMeant(runs[i]))
                parts.push_back({std::max(all.start, runs[i].start), std::min(all.end, runs.endOf(i))});
    } else
        parts.push_back(all);
    const auto select = [&](ContentSelection::Range const& part) {
        if (part.start != selection.range().start || part.end != selection.range().end)
            content.select(selection, part.start, part.end);
    };
    for (ContentSelection::Range const& part : parts) {
        select(part);
        double size = 0;
        content.forEachSelectedStyle(selection,
                                     [&](CellStyle* style) { size = size ? size : fontSizeOf(style); });
        content.applyStyle(selection,
                           withFontSize(CellStyleWithNothingSet(GetBaseCellStyle()), notebook, step(size)),
                           nullptr);
    }
    select(all);
}

// Words with a size of their own keep a size of their own.
void stepSizesOfWords(CellListEdit& edit, Cell& cell, SizeStep const& step, CellStyle const* size)
{
    const CellOwner changed = DuplicateUnchanged(cell, cell.notebook());
    {
        const CellScope scope(*changed);
        CellContent& content = scope.shown();
        const std::unique_ptr<ContentSelection> all = content.makeSelection();
        content.select(*all, 0, content.length());
        stepSizes(content, *all, cell.notebook(), step, [size](TextRun const& run) {
            return run.style && CellStyleWithoutOptions(run.style, size) != run.style;
        });
    }
    LetGoOfStoredText(*changed);
    edit.setContent(cell, ParseStringToExpr(WriteCellText(*changed))->part(1));
}

}

static bool changeInScope(Notebook& notebook, OptionScope scope, StyleChange const& change)
{
    switch (scope) {
    case OptionScope::Selection:
        return changeCells(notebook, change, SelectedCells(notebook));
    case OptionScope::SelectionCell:
        return changeCells(notebook, change, SelectedOutermostCells(notebook));
    case OptionScope::SelectionCellParentStyle:
        return changeDefinitions(notebook, change, nullptr);
    case OptionScope::SelectionCellDefaultStyle:
        return changeDefinitions(notebook, change, InternText(BaseOfNamedStyles));
    case OptionScope::NotebookDefault:
        return changeNotebook(notebook, change);
    case OptionScope::GlobalSession:
        SetSessionCellStyle(change(GetSessionCellStyle()));
        return true;
    case OptionScope::GlobalPreferences:
        ApplyGlobalOptionChanges(change(GetGlobalCellStyle()));
        return true;
    default:
        return refuse(TextResource::scopeHasNoTarget);
    }
}

// Of whole cells all words follow.
static bool changeFonts(Notebook& notebook, std::span<const CommandOrOption> options,
                        StyleChange const& change)
{
    const UndoScope whole(notebook.changes());
    if (!changeInScope(notebook, OptionScope::Selection, change))
        return false;
    if (!SelectionIsCellRange(notebook) || IsSelectionProtected(notebook, SelectionChange::Edit))
        return true;
    CellStyle const* const removed = styleThatSets(options);
    CellListEdit edit(notebook);
    for (Cell* const cell : SelectedCells(notebook))
        if (hasOtherWords(*cell, removed))
            removeFromWords(edit, *cell, removed);
    return true;
}

std::vector<Cell*> SelectedOutermostCells(Notebook const& notebook)
{
    std::vector<Cell*> cells = SelectedCells(notebook);
    for (Cell*& cell : cells)
        cell = &OutermostCell(*cell);
    return cells;
}

bool SetOptionInScope(Notebook& notebook, OptionScope scope, CommandOrOption option, ExprObject const* value)
{
    if (!value)
        return RemoveOptionsInScope(notebook, scope, {&option, 1});
    const StyleChange change = [&](CellStyle* style) { return withOption(style, notebook, option, value); };
    if (scope == OptionScope::Selection && isPartSelected(notebook))
        return changeContent(notebook, change, nullptr);
    const bool isForTyping =
        scope == OptionScope::Selection && notebook.selection.content && IsFontOption(option);
    if (isForTyping && changeTypingStyle(notebook, change))
        return true;
    return scope == OptionScope::Selection && IsFontOption(option)
               ? changeFonts(notebook, {&option, 1}, change)
               : changeInScope(notebook, scope, change);
}

bool StepSelectedSizes(Notebook& notebook, SizeStep const& step)
{
    if (isPartSelected(notebook))
        return IsSelectionProtected(notebook, SelectionChange::Edit) ||
               EditCell(*notebook.selection.anchorCell, UndoType::Single,
                        [&](CellContent& content, ContentSelection& selection) {
                            stepSizes(content, selection, notebook, step,
                                      [](TextRun const&) { return true; });
                            return true;
                        });
    if (!SelectionIsCellRange(notebook))
        return false;
    if (IsSelectionProtected(notebook, SelectionChange::Edit))
        return true;
    constexpr CommandOrOption option = CommandOrOption::FontSize;
    CellStyle const* const size = styleThatSets({&option, 1});
    CellListEdit edit(notebook);
    for (Cell* const cell : SelectedCells(notebook)) {
        const double stepped = step(fontSizeOf(cell->style()));
        if (hasOtherWords(*cell, size))
            stepSizesOfWords(edit, *cell, step, size);
        edit.setStyle(*cell, cell->styleName, withFontSize(cell->ownStyle(), notebook, stepped));
    }
    return true;
}

bool RemoveOptionsInScope(Notebook& notebook, OptionScope scope, std::span<const CommandOrOption> options)
{
    const bool areFonts = std::ranges::all_of(options, IsFontOption);
    const bool isForTyping = notebook.selection.content && areFonts;
    if (scope == OptionScope::Selection && (isPartSelected(notebook) || isForTyping))
        return removeFromContent(notebook, options);
    const StyleChange change = [&](CellStyle* style) {
        for (const CommandOrOption option : options)
            style = withOption(style, notebook, option, nullptr);
        return style;
    };
    return scope == OptionScope::Selection && areFonts ? changeFonts(notebook, options, change)
                                                       : changeInScope(notebook, scope, change);
}

bool ReplaceOptionsInScope(Notebook& notebook, OptionScope scope, ExprObject const* rules)
{
    std::vector<ExprObject const*> options;
    for (int i = 1; i <= rules->length(); ++i)
        options.push_back(rules->part(i));
    const StyleChange change = [&](CellStyle* style) {
        CellStyle* const none = CellStyleWithNothingSet(style);
        return options.empty() ? none : withRules(none, notebook, options);
    };
    if (scope != OptionScope::Selection || !isPartSelected(notebook))
        return changeInScope(notebook, scope, change);
    const std::vector<CellStyle*> present = StylesInScope(notebook, scope);
    return !IsSelectionProtected(notebook, SelectionChange::Edit) &&
           EditCell(*notebook.selection.anchorCell, UndoType::Single,
                    [&](CellContent& content, ContentSelection& selection) {
                        for (CellStyle const* const style : present)
                            content.removeStyle(selection, style);
                        return content.applyStyle(selection, change(GetBaseCellStyle()), nullptr);
                    });
}

// One that waits to be filled has nothing in it that could look different: its cell is meant.
static bool isEmptyPlaceSelected(Notebook& notebook)
{
    auto* const boxes = SelectionInBoxes(notebook.selection);
    Box const* const box = boxes ? boxes->selectedBox() : nullptr;
    return box && box->isPlaceholder();
}

bool SetSelectionStyle(Notebook& notebook, ExprObject const* style, OptionScope scope)
{
    char const* name = style->text();
    std::vector<ExprObject const*> rules;
    for (int i = 1; style->isList() && i <= style->length(); ++i) {
        if (char const* const text = style->text(i))
            name = text;
        else
            rules.push_back(style->part(i));
    }
    StyleChange change;
    if (!rules.empty())
        change = [&](CellStyle* base) { return withRules(base, notebook, rules); };
    if (name)
        name = InternText(name);
    const bool isForPart = scope == OptionScope::Selection && isPartSelected(notebook) &&
                           !(name && isEmptyPlaceSelected(notebook));
    return isForPart ? changeContent(notebook, change, name)
                     : changeCells(notebook, change, SelectedOutermostCells(notebook), name);
}

std::vector<CellStyle*> StylesInScope(Notebook& notebook, OptionScope scope)
{
    switch (scope) {
    case OptionScope::NotebookDefault:
        return {notebook.style()};
    case OptionScope::GlobalSession:
        return {GetSessionCellStyle()};
    case OptionScope::GlobalPreferences:
        return {GetGlobalCellStyle()};
    default:
        break;
    }
    std::vector<CellStyle*> styles;
    if (scope == OptionScope::SelectionCellDefaultStyle) {
        if (FirstSelectedCell(notebook))
            styles.push_back(GetNamedCellStyle({.place = notebook, .name = BaseOfNamedStyles}));
        return styles;
    }
    if (scope == OptionScope::Selection && notebook.selection.content) {
        const CellScope walk(*notebook.selection.anchorCell);
        walk.shown().forEachSelectedStyle(*notebook.selection.content,
                                          [&](CellStyle* style) { styles.push_back(style); });
        if (!styles.empty())
            return styles;
    }
    if (isAtGap(notebook.selection))
        styles.push_back(MakeProspectiveCell(notebook).style());
    for (Cell* const cell :
         scope == OptionScope::SelectionCell ? SelectedOutermostCells(notebook) : SelectedCells(notebook))
        styles.push_back(cell->style());
    return styles;
}
