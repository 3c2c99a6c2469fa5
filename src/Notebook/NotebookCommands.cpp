// The notebook's commands by number, and what the dispatcher asks before it runs one.
#include "Notebook/NotebookCommands.h"
#include "Boxes/EvaluationServices.h"
#include "Cells/BreakQuestion.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/Pictures/PictureOfCell.h"
#include "Cells/Styled/TextFormulas.h"
#include "Cells/Typeset/BoxSelection.h"
#include "Editing/EditingActions.h"
#include "Editing/Undo.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/Everlasting.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/AttachedWindows.h"
#include "Notebook/CellCommands.h"
#include "Notebook/CellGroups.h"
#include "Notebook/CellTags.h"
#include "Notebook/Clipboard/ClipboardCommands.h"
#include "Notebook/Clipboard/ContentPieces.h"
#include "Notebook/Clipboard/SystemClipboard.h"
#include "Notebook/Dialogs/CellTagsDialog.h"
#include "Notebook/Dialogs/FindDialog.h"
#include "Notebook/Dialogs/SpellChecker.h"
#include "Notebook/Dialogs/StyleNameDialog.h"
#include "Notebook/FindInNotebook.h"
#include "Notebook/HelpLookup.h"
#include "Notebook/Input/CompleteName.h"
#include "Notebook/Input/Composition.h"
#include "Notebook/Notebook.h"
#include "Notebook/NotebookMenus.h"
#include "Notebook/NotebookWindows.h"
#include "Notebook/NoteCommands.h"
#include "Notebook/PageHistory.h"
#include "Notebook/SelectionProtection.h"
#include "Notebook/StyleCommands.h"
#include "Options/CommandNumbers.h"
#include "Options/CommandTable.h"
#include "Options/Dynamic/DynamicState.h"
#include "Options/NoteFont.h"
#include "Platform/Commands.h"
#include "Platform/Dialogs/MacNavDialog.h"
#include "Platform/MacWindow.h"
#include "Resources/TextResources.h"

#include <algorithm>
#include <array>
#include <string_view>

namespace {

using Record = MenuCommandRecord const;

std::string_view keyword(Record& record)
{
    if (!record.argument)
        return {};
    char const* const text = record.argument->text();
    return text ? text : "";
}

bool undo(Notebook&, Record&)
{
    DoUndo();
    return true;
}

bool editing(Notebook& notebook, Record& record)
{
    if (record.command == NMenuCommand::InsertChar && !record.text.isEmpty()) {
        NoteTypeText(notebook, record.text.view());
        return true;
    }
    return NoteEditingCommand(notebook, record.command, record.count) < record.count;
}

// The caret or the gap beside what was made.
void placeSelection(Notebook& notebook, cellRecord& cell, std::string_view placement)
{
    if (placement == "None")
        return;
    if (placement == "All")
        NoteSelectGap(notebook, cell, NoteSelection::OnCell);
    else if (placement == "BeforeCell" || placement == "AfterCell")
        NoteSelectGap(notebook, cell,
                      placement == "BeforeCell" ? NoteSelection::AboveCell : NoteSelection::BelowCell);
    else {
        int place = 0;
        if (placement != "Before") {
            const CellScope scope(cell);
            place = scope.shown().length();
        }
        NoteSelectContent(notebook, cell, place, place);
    }
}

bool createCell(Notebook& notebook, Record& record)
{
    if (notebook.selection.type == NoteSelection::Content || SelectionIsCellRange(notebook)) {
        if (!CopyContentToNewCell(notebook))
            return false;
    } else if (!NoteNewCellAtSelection(notebook)) {
        return false;
    }
    placeSelection(notebook, *FirstSelectedCell(notebook), keyword(record));
    return true;
}

bool duplicateCell(Notebook& notebook, Record& record)
{
    if (!DuplicateSelectedCells(notebook))
        return false;
    if (record.argument)
        placeSelection(notebook, *LastSelectedCell(notebook), keyword(record));
    return true;
}

bool openCloseGroup(Notebook& notebook, Record& record)
{
    if (keyword(record) == "All")
        return SetSelectedGroupsOpen(notebook, true);
    cellRecord* const cell = FirstSelectedCell(notebook);
    if (!cell)
        return false;
    cellRecord& outermost = OutermostCell(*cell);
    cellRecord* const head = CellIsGroupHead(outermost) ? &outermost : outermost.parentCell;
    if (!head)
        return false;
    const bool opens = keyword(record) == "After" || CellGroupState(*head) != GroupState::Open;
    NoteSelectBracket(notebook, *head, 1);
    if (!SetGroupOpen(notebook, *head, opens))
        return false;
    if (keyword(record) == "After")
        NoteSelectGap(notebook, LastCellOfGroup(*head), NoteSelection::BelowCell);
    return true;
}

template <bool (*function)(Notebook&)>
bool simply(Notebook& notebook, Record&)
{
    return function(notebook);
}

template <bool isOpen>
bool setGroupsOpen(Notebook& notebook, Record&)
{
    return SetSelectedGroupsOpen(notebook, isOpen);
}

bool setStyle(Notebook& notebook, Record& record)
{
    return record.argument && SetSelectionStyle(notebook, record.argument.get(), record.scope);
}

// The option of each style as it is written; null when they differ.
ExprObject const* commonValue(std::vector<sCellStyle*> const& styles, NMenuCommand option)
{
    ExprObject const* common = nullptr;
    for (sCellStyle const* const style : styles) {
        ExprObject const* const value = CellStyleOptionValue(style, option)->written();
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

// The next of the usual sizes.
double steppedFontSize(double size, bool isLarger)
{
    constexpr std::array sizes = {9., 10., 11., 12., 14., 16., 18., 24., 36., 48., 72.};
    if (isLarger) {
        auto const next = std::ranges::upper_bound(sizes, size);
        return next == sizes.end() ? size : *next;
    }
    auto const next = std::ranges::lower_bound(sizes, size);
    return next == sizes.begin() ? size : *(next - 1);
}

// The set of keywords with that one in it, or without it when it was there.
ExprRef withKeywordTurned(ExprObject const* present, ExprRef const& word)
{
    std::vector<ExprRef> words;
    bool wasThere = false;
    for (int i = 1; present && present->isList() && i <= present->length(); ++i) {
        const bool isSame = word == present->part(i);
        wasThere |= isSame;
        if (!isSame)
            words.emplace_back(present->part(i));
    }
    if (!wasThere)
        words.push_back(word);
    return MakeListExpr(std::span<ExprRef>(words));
}

// What the command stands for: an option that holds already is turned back, a Boolean without a value is
// turned over. Null takes the option away.
ExprRef valueFor(Notebook& notebook, Record& record)
{
    const std::string_view word = keyword(record);
    const std::vector<sCellStyle*> styles = StylesInScope(notebook, record.scope);
    ExprObject const* const present = commonValue(styles, record.command);
    if (CommandValueClass(record.command) == OptionClass::Boolean && (!record.argument || word == "Toggle"))
        return MakeSymbolExpr(isTrue(present) ? "False" : "True");
    if (word == "Inherited" || !record.argument)
        return nullptr;
    if (CommandValueClass(record.command) == OptionClass::BitSet && record.argument->isString())
        return withKeywordTurned(present, record.argument);
    if (record.command == NMenuCommand::FontSize && (word == "Larger" || word == "Smaller"))
        return MakeRealExpr(steppedFontSize(present ? present->realValue() : 12, word == "Larger"));
    const bool isFace =
        record.command == NMenuCommand::FontWeight || record.command == NMenuCommand::FontSlant;
    if (isFace && present && record.argument == present)
        return MakeStringExpr("Plain");
    return record.argument;
}

// The user picks one, beginning with what the selection has. Null when he gives up.
ExprRef askForColor(Notebook& notebook, Record& record)
{
    const std::vector<sCellStyle*> styles = StylesInScope(notebook, record.scope);
    RGBColor color;
    if (!styles.empty())
        color = record.command == NMenuCommand::Background
                    ? TypedColorToRGBColor(styles.front()->font->background)
                    : styles.front()->font->color;
    const bool isPicked = PickColorWithDialog(color, notebook.window());
    return isPicked ? TypedColorToFullForm(TypedColor(color)) : nullptr;
}

bool setOption(Notebook& notebook, Record& record)
{
    const bool isColor =
        record.command == NMenuCommand::FontColor || record.command == NMenuCommand::Background;
    if (record.argument || !isColor)
        return SetOptionInScope(notebook, record.scope, record.command, valueFor(notebook, record).get());
    const LiveRef<Notebook> open = notebook;
    const ExprRef chosen = askForColor(notebook, record);
    return open && chosen && SetOptionInScope(notebook, record.scope, record.command, chosen.get());
}

// Two options of notebooks are commands of their own in menus.
MenuCommandRecord asOption(MenuCommandRecord record)
{
    const bool isMagnification = record.command == NMenuCommand::MagnificationCommand;
    if (!isMagnification && record.command != NMenuCommand::ShowPageBreaksCommand)
        return record;
    record.command = isMagnification ? NMenuCommand::Magnification : NMenuCommand::ShowPageBreaks;
    record.scope = OptionScope::NotebookDefault;
    return record;
}

bool setNotebookOption(Notebook& notebook, Record& record)
{
    MenuCommandRecord option = asOption(record);
    return setOption(notebook, option);
}

bool setPlainFace(Notebook& notebook, Record& record)
{
    constexpr NMenuCommand options[] = {NMenuCommand::FontWeight, NMenuCommand::FontSlant,
                                        NMenuCommand::FontVariations};
    return RemoveOptionsInScope(notebook, record.scope, options);
}

bool selectTagged(Notebook& notebook, Record& record)
{
    return record.argument && record.argument->text() &&
           SelectCellsWithTag(notebook, record.argument->text());
}

// Looks for the next place where the same stands.
bool findSelection(Notebook& notebook, Record&)
{
    std::u16string text = SelectedPlainText(notebook);
    if (text.empty())
        return false;
    CurrentFind().text = std::move(text);
    return FindNextInNotebook(notebook);
}

bool completeName(Notebook& notebook, Record& record)
{
    return CompleteName(notebook, keyword(record) == "True" ? CompletionChoice::FromMenu
                                                            : CompletionChoice::CommonPart);
}

bool convert(Notebook& notebook, Record& record)
{
    return ConvertSelectedCells(notebook, record.argument ? keyword(record) : "InputForm");
}

bool moveInHistory(Notebook& notebook, Record& record)
{
    const int pages = record.argument ? record.argument->integerValue() : 0;
    return pages < 0 ? notebook.history().goBack(-pages) : notebook.history().goForward(pages);
}

// Around the selection, or with it, as only the content can do it.
bool editContent(Notebook& notebook, Record& record)
{
    return notebook.selection.content && NoteEditingCommand(notebook, record.command, 1) == 0;
}

struct NoteCommandHandler
{
    NMenuCommand first, last;
    bool (*run)(Notebook& notebook, Record& record);
};
constexpr NoteCommandHandler one(NMenuCommand command, bool (*run)(Notebook&, Record&))
{
    return {command, command, run};
}

constexpr NoteCommandHandler Handlers[] = {
    one(NMenuCommand::Undo, undo),
    {NMenuCommand::Cut, NMenuCommand::SelectionSaveSpecial, DoClipboardCommand},
    one(NMenuCommand::CellGroup, simply<GroupSelectedCells>),
    one(NMenuCommand::CellUngroup, simply<UngroupSelectedCells>),
    one(NMenuCommand::SelectionOpenAllGroups, setGroupsOpen<true>),
    one(NMenuCommand::SelectionCloseAllGroups, setGroupsOpen<false>),
    one(NMenuCommand::OpenCloseGroup, openCloseGroup),
    one(NMenuCommand::Style, setStyle),
    one(NMenuCommand::PlainFace, setPlainFace),
    {NMenuCommand::ShowPageBreaksCommand, NMenuCommand::MagnificationCommand, setNotebookOption},
    {firstPublicCellStyleCom, lastPublicCellStyleCom, setOption},
    one(NMenuCommand::SelectionCreateCell, createCell),
    one(NMenuCommand::SelectionCellCreateCell, createCell),
    one(NMenuCommand::SelectionDuplicateCell, duplicateCell),
    {NMenuCommand::InsertChar, NMenuCommand::Dump, editing},
    one(NMenuCommand::SelectionConvert, convert),
    one(NMenuCommand::SelectionConvertB, convert),
    one(NMenuCommand::ToggleCellFormat, simply<ToggleCellFormat>),
    one(NMenuCommand::GraphicsNormalSize, simply<ShowPicturesInNormalSize>),
    one(NMenuCommand::SelectionAnimate, simply<PlaySelectedMovies>),
    one(NMenuCommand::CompleteSelection, completeName),
    one(NMenuCommand::TemplateSelection, simply<InsertCallTemplate>),
    one(NMenuCommand::CellSplit, simply<SplitCellAtSelection>),
    one(NMenuCommand::CellMerge, simply<MergeSelectedCells>),
    {NMenuCommand::ExpressionLinewrap, NMenuCommand::DeleteInvisible, editContent},
    {NMenuCommand::CellParenthesize, NMenuCommand::CellUnbracket, editContent},
    {NMenuCommand::CellBalance, NMenuCommand::CellDeleteIndent, editContent},
    one(NMenuCommand::SelectCellsWithTag, selectTagged),
    one(NMenuCommand::CellTagsEditDialog, simply<OpenCellTagsDialog>),
    one(NMenuCommand::FindDialog, simply<OpenFindDialog>),
    one(NMenuCommand::CheckSpelling, simply<OpenSpellChecker>),
    one(NMenuCommand::StyleDialog, simply<AskForStyle>),
    one(NMenuCommand::FindNext, simply<FindNextInNotebook>),
    one(NMenuCommand::FindPrevious, simply<FindPreviousInNotebook>),
    one(NMenuCommand::FindSelection, findSelection),
    one(NMenuCommand::HelpViewerMoveInHistory, moveInHistory),
};

bool keepsScrolling(NMenuCommand command)
{
    return command == NMenuCommand::SelectAll || command == NMenuCommand::PasteApplyNoAutoScroll ||
           command == NMenuCommand::PasteDiscardNoAutoScroll;
}

bool runOnNotebook(CommandCall& call)
{
    const LiveRef<Notebook> notebook = call.notebook();
    if (!notebook || !DoNoteCommand(*notebook, call.record))
        return false;
    if (notebook && notebook->display && !keepsScrolling(call.record.command))
        notebook->display->scrollToSelection();
    return true;
}

bool isEditable(Notebook& notebook)
{
    if (!GetCellStyleBool(notebook.resolvedStyle(), CellStyleCommand::Editable))
        return false;
    NoteSelection const& selection = notebook.selection;
    if (!selection.content)
        return true;
    const CellScope scope(*selection.theCell);
    return scope.shown().isEditable(*selection.content);
}

bool isSomethingSelected(Notebook& notebook)
{
    NoteSelection const& selection = notebook.selection;
    return selection.content ? !selection.content->range().isCaret() : SelectionIsCellRange(notebook);
}

bool isGraphicsSelected(Notebook& notebook)
{
    Selection* const selection = SelectionInBoxes(notebook.selection);
    return (selection && selection->isGraphicsSelection(true)) ||
           std::ranges::any_of(SelectedCells(notebook),
                               [](cellRecord const* cell) { return IsGraphicsType(cell->type); });
}

// Text makes a formula of what is selected when a command needs one.
bool canHoldFormula(Notebook& notebook)
{
    if (!notebook.selection.content)
        return false;
    cellRecord const& cell = *notebook.selection.theCell;
    return cell.type == CellType::Typeset ||
           (cell.type == CellType::Text && !cell.textForm &&
            GetCellStyleBool(cell.effectiveStyle, CellStyleCommand::AllowInlineCells));
}

// Of boxes that only place or restyle what is in them; null when not exactly one is selected.
Box const* selectedWrapper(Notebook& notebook)
{
    Selection* const boxes = SelectionInBoxes(notebook.selection);
    Box const* const selected = boxes && boxes->isRange() ? boxes->selectedBox() : nullptr;
    return selected && selected->is(BoxFlag::Admin) ? selected : nullptr;
}

bool isKernelConnected(Notebook& notebook)
{
    cellRecord const* const cell =
        notebook.selection.theCell ? notebook.selection.theCell : notebook.cells.first();
    return cell && GetEvaluationServices().kernelForCell(*cell);
}

// What a command needs of its notebook.
struct Need
{
    CommandFlag flag;
    bool (*isMet)(Notebook& notebook);
};
constexpr Need Needs[] = {
    {CommandFlag::NeedsNotebook, [](Notebook&) { return true; }},
    {CommandFlag::NeedsEditable, isEditable},
    {CommandFlag::NeedsSelection, [](Notebook& n) { return n.selection.type != NoteSelection::None; }},
    {CommandFlag::NeedsContent, [](Notebook& n) { return n.selection.content != nullptr; }},
    {CommandFlag::NeedsRange, isSomethingSelected},
    {CommandFlag::NeedsCells, [](Notebook& n) { return SelectionIsCellRange(n); }},
    {CommandFlag::NeedsTypeset,
     [](Notebook& n) { return n.selection.content && n.selection.theCell->type == CellType::Typeset; }},
    {CommandFlag::NeedsClipboard, [](Notebook&) { return CanPasteSomething(); }},
    {CommandFlag::NeedsGraphics, isGraphicsSelected},
    {CommandFlag::NeedsUndo, [](Notebook&) { return CanUndo(); }},
    {CommandFlag::NeedsEvaluating,
     [](Notebook& n) { return GetEvaluationServices().hasRunningEvaluation(n); }},
    {CommandFlag::NeedsKernel, isKernelConnected},
    {CommandFlag::NeedsFile, [](Notebook& n) { return !n.filePath.empty() && n.isModified(); }},
};

class DocumentRules final : public CommandRules
{
    MacWindow* documentWindow() const override { return GetFrontDocumentWindow(); }
    bool canRun(CommandCall const& call) const override
    {
        if (call.record.command == NMenuCommand::SelectionConvert && IsPictureFormat(keyword(call.record)) &&
            !CanMakePicture(keyword(call.record)))
            return false;
        if (call.record.command == NMenuCommand::DeleteInvisible &&
            !(call.notebook() && selectedWrapper(*call.notebook())))
            return false;
        const bool isForHelp = call.record.command == NMenuCommand::SelectionHelpDialog ||
                               call.record.command == NMenuCommand::OpenHelpLink;
        if (isForHelp && !MayHaveDocumentation())
            return false;
        const std::uint32_t flags = CommandFlags(call.record.command);
        if (call.notebook() && IsFormulaCommand(call.record.command) && canHoldFormula(*call.notebook()))
            return isEditable(*call.notebook());
        return std::ranges::all_of(Needs, [&](Need const& need) {
            return !(flags & std::uint32_t(need.flag)) || (call.notebook() && need.isMet(*call.notebook()));
        });
    }
    bool offerToEventFunctions(CommandCall const& call) override
    {
        return call.notebook() && GetEvaluationServices().offerCommand(*call.notebook(), call.record);
    }
};

}

static NoteCommandHandler const* handlerOf(NMenuCommand command)
{
    auto const handler = std::ranges::find_if(
        Handlers, [&](NoteCommandHandler const& row) { return row.first <= command && command <= row.last; });
    return handler == std::end(Handlers) ? nullptr : handler;
}

bool IsNoteCommand(NMenuCommand command)
{
    return handlerOf(command) != nullptr;
}

// What would break up a structure that warns of it asks, and begins again.
static bool editWithConsent(NoteCommandHandler const& handler, Notebook& notebook,
                            MenuCommandRecord const& record)
{
    const LiveRef<Notebook> open = notebook;
    const SavedSelection before = NoteSaveSelection(notebook);
    const bool isDone = handler.run(notebook, record);
    if (!AskToBreakStructure() || !open)
        return isDone;
    NoteRestoreSelection(notebook, before);
    const BreakPermission permission;
    return handler.run(notebook, record);
}

bool DoNoteCommand(Notebook& notebook, MenuCommandRecord const& record)
{
    NoteCommandHandler const* const handler = handlerOf(record.command);
    SettleComposition();
    if (!handler)
        return false;
    return notebook.selection.content ? editWithConsent(*handler, notebook, record)
                                      : handler->run(notebook, record);
}

// Named styles count for whole cells.
static ItemMark markOfStyle(Notebook& notebook, std::string_view name)
{
    const std::vector<cellRecord*> cells = SelectedCells(notebook);
    const auto hasStyle = [&](cellRecord const* cell) { return cell->styleName && cell->styleName == name; };
    const auto count = std::ranges::count_if(cells, hasStyle);
    return count == 0 ? ItemMark::None : count == std::ssize(cells) ? ItemMark::On : ItemMark::Mixed;
}

static bool isSameValue(ExprObject const* first, ExprObject const* second)
{
    const bool areNumbers = first && second && first->isNumber() && second->isNumber();
    return areNumbers ? first->realValue() == second->realValue() : ExprRef(first) == second;
}

ItemMark MarkOfCommand(Notebook& notebook, MenuCommandRecord const& chosen)
{
    const MenuCommandRecord record = asOption(chosen);
    if (record.command == NMenuCommand::Style)
        return markOfStyle(notebook, keyword(record));
    if (record.command == NMenuCommand::ToggleDynamicUpdating)
        return DynamicUpdatingOn(nullptr) && !DynamicUpdatingSuspended() ? ItemMark::On : ItemMark::None;
    if (record.command < firstPublicCellStyleCom || record.command > lastPublicCellStyleCom)
        return ItemMark::None;
    const std::vector<sCellStyle*> styles = StylesInScope(notebook, record.scope);
    const auto holds = [&](sCellStyle const* style) {
        ExprObject const* const value = CellStyleOptionValue(style, record.command)->written();
        const bool isNamed = record.argument && keyword(record) != "Toggle";
        return isNamed ? isSameValue(record.argument.get(), value) : isTrue(value);
    };
    const auto count = std::ranges::count_if(styles, holds);
    return count == 0 ? ItemMark::None : count == std::ssize(styles) ? ItemMark::On : ItemMark::Mixed;
}

NString TitleOfCommand(Notebook& notebook, MenuCommandRecord const& record)
{
    if (record.command != NMenuCommand::ReplaceParent)
        return {};
    Box const* const wrapper = selectedWrapper(notebook);
    const std::string start = GetTextResource(TextResource::replaceParentPrefix).value_or("");
    return NString(FromUTF8(start + (wrapper ? wrapper->type().name : "[]")));
}

// For all windows, so none needs to be in front.
static bool selectWindow(CommandCall& call)
{
    const int number = call.record.argument ? call.record.argument->integerValue() : 0;
    MacWindow* const window = FindWindowByNotebookNumber(number);
    if (!window)
        return BringAttachedWindowToFront(number);
    window->setVisible(true);
    window->select();
    return true;
}

static bool lookUpSelection(CommandCall& call)
{
    return LookUpSelection(call.notebook(), keyword(call.record) != "False");
}

static bool openHelpLink(CommandCall& call)
{
    return keyword(call.record) != "Null" && OpenHelpLink(call.record.argument.get());
}

void InitNotebookCommands()
{
    std::vector<CommandHandler> rows;
    for (NoteCommandHandler const& row : Handlers)
        rows.push_back({row.first, row.last, runOnNotebook});
    rows.push_back({NMenuCommand::SelectNotebookWindow, NMenuCommand::SelectNotebookWindow, selectWindow});
    rows.push_back({NMenuCommand::SelectionHelpDialog, NMenuCommand::SelectionHelpDialog, lookUpSelection});
    rows.push_back({NMenuCommand::OpenHelpLink, NMenuCommand::OpenHelpLink, openHelpLink});
    AddCommandHandlers(rows);
    static Everlasting<DocumentRules> documentRules;
    SetCommandRules(&*documentRules);
    InitNotebookMenus();
}
