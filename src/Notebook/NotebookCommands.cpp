#include "Notebook/NotebookCommands.h"

#include "Boxes/EvaluationServices.h"
#include "Cells/BreakQuestion.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/Styled/TextFormulas.h"
#include "Cells/Typeset/BoxSelection.h"
#include "Cells/Typeset/ControlClicks.h"
#include "Editing/EditingActions.h"
#include "Editing/Undo.h"
#include "Foundation/Everlasting.h"
#include "Graphics/Editing/ElementSelecting.h"
#include "Notebook/CellCommands.h"
#include "Notebook/Clipboard/SystemClipboard.h"
#include "Notebook/EditingCommands.h"
#include "Notebook/FindInNotebook.h"
#include "Notebook/GraphicsCommands.h"
#include "Notebook/HelpLookup.h"
#include "Notebook/Input/Composition.h"
#include "Notebook/Notebook.h"
#include "Notebook/NotebookMenus.h"
#include "Notebook/NotebookWindows.h"
#include "Notebook/OptionCommands.h"
#include "Options/CommandNumbers.h"
#include "Options/CommandTable.h"
#include "Platform/DesktopWindow.h"

#include <algorithm>

namespace {

bool isEditable(Notebook& notebook)
{
    NotebookSelection const& selection = notebook.selection;
    if (!selection.content)
        return notebook.isOn(StyleOption::Editable);
    const CellScope scope(*selection.anchorCell);
    return scope.shown().isEditable(*selection.content);
}

bool isSomethingSelected(Notebook& notebook)
{
    NotebookSelection const& selection = notebook.selection;
    return selection.content ? !selection.content->range().isCaret() : SelectionIsCellRange(notebook);
}

bool isGraphicsSelected(Notebook& notebook)
{
    Selection* const selection = SelectionInBoxes(notebook.selection);
    return (selection && selection->isGraphicsSelection(true)) ||
           std::ranges::any_of(SelectedCells(notebook),
                               [](Cell const* cell) { return IsGraphicsType(cell->type); });
}

// Text makes a formula of what is selected when a command needs one, and between cells a new one begins.
bool canHoldFormula(Notebook& notebook)
{
    NotebookSelection& selection = notebook.selection;
    if (!selection.content) {
        if (SelectionIsCellRange(notebook) || !isEditable(notebook))
            return false;
        MakeProspectiveCell(notebook);
    }
    Cell const& cell = selection.content ? *selection.anchorCell : *selection.prospectiveCell;
    return cell.type == CellType::Typeset ||
           (cell.type == CellType::Text && !cell.textForm && cell.isOn(StyleOption::AllowInlineCells));
}

bool areShapesSelected(Notebook& notebook)
{
    Selection* const selection = SelectionInBoxes(notebook.selection);
    return selection && !HasPlaceForWords(*selection);
}

bool isKernelConnected(Notebook& notebook)
{
    Cell const* const cell =
        notebook.selection.anchorCell ? notebook.selection.anchorCell : notebook.cells.first();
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
    {CommandFlag::NeedsSelection, [](Notebook& n) { return n.selection.type != NotebookSelection::None; }},
    {CommandFlag::NeedsContent, [](Notebook& n) { return n.selection.content != nullptr; }},
    {CommandFlag::NeedsRange, isSomethingSelected},
    {CommandFlag::NeedsCells, [](Notebook& n) { return SelectionIsCellRange(n); }},
    {CommandFlag::NeedsTypeset,
     [](Notebook& n) { return n.selection.content && n.selection.anchorCell->type == CellType::Typeset; }},
    {CommandFlag::NeedsClipboard, [](Notebook&) { return CanPasteSomething(); }},
    {CommandFlag::NeedsGraphics, isGraphicsSelected},
    // A dialog may be a question of what is evaluated elsewhere.
    {CommandFlag::NeedsEvaluating,
     [](Notebook& n) { return GetEvaluationServices().hasRunningEvaluation(n) || IsDialogWindow(n); }},
    {CommandFlag::NeedsKernel, isKernelConnected},
    {CommandFlag::NeedsFile, [](Notebook& n) { return !n.filePath.empty() && n.isModified(); }},
};

class DocumentRules final : public CommandRules
{
    // Who types in a field of a palette means that field, also with Select All, Cut and Undo.
    DesktopWindow* documentWindow() const override
    {
        DesktopWindow* const focus = GetFocusWindow();
        Notebook* const notebook = WindowNotebook(focus);
        const bool isTypedIn = notebook && notebook->selection.content && !IsControlSelected(*notebook);
        return isTypedIn ? focus : GetFrontDocumentWindow();
    }
    bool hasWhatItNeeds(CommandCall const& call) const override
    {
        Notebook* const notebook = call.notebook();
        if (notebook && MakesStructure(call.record.command) && areShapesSelected(*notebook))
            return false;
        if (notebook && IsFormulaCommand(call.record.command) && canHoldFormula(*notebook))
            return isEditable(*notebook);
        const std::uint32_t flags = CommandFlags(call.record.command);
        return std::ranges::all_of(Needs, [&](Need const& need) {
            return !(flags & std::uint32_t(need.flag)) || (notebook && need.isMet(*notebook));
        });
    }
    bool offerToEventFunctions(CommandCall const& call) override
    {
        return call.notebook() && GetEvaluationServices().offerCommand(*call.notebook(), call.record);
    }
};

bool isUndoOrRedo(CommandOrOption command)
{
    return command == CommandOrOption::Undo || command == CommandOrOption::Redo;
}

// What only reads the notebook leaves who reads it where he is.
bool keepsScrolling(CommandOrOption command)
{
    switch (command) {
    case CommandOrOption::Copy:
    case CommandOrOption::CopyCell:
    case CommandOrOption::CopySpecial:
    case CommandOrOption::SelectionSaveSpecial:
    case CommandOrOption::PrintDialog:
    case CommandOrOption::PrintSelectionDialog:
    case CommandOrOption::SystemPrintOptionsDialog:
    case CommandOrOption::PrintOptionsDialog:
    case CommandOrOption::HeadersFootersDialog:
    case CommandOrOption::SelectAll:
    case CommandOrOption::PasteApplyNoAutoScroll:
    case CommandOrOption::PasteDiscardNoAutoScroll:
        return true;
    default:
        return false;
    }
}

}

bool RunOnNotebook(CommandCall& call, bool (*run)(Notebook&, CommandRecord const&))
{
    SettleComposition();
    const LiveRef<Notebook> notebook = call.notebook();
    if (!notebook)
        return false;
    if (call.record.command != CommandOrOption::ShortNameDelimiter &&
        call.record.command != CommandOrOption::InsertChar)
        ForgetAliasToCome();
    const UndoScope whole(notebook->changes());
    if (call.window) // nobody types where he sees nothing
        KeepSelectionShown(*notebook);
    const bool mayAsk = notebook->selection.content != nullptr;
    // Where Undo leaves a selection between cells, it has changed something elsewhere.
    Cell const* const gapBefore = notebook->selection.isGap() && isUndoOrRedo(call.record.command)
                                      ? notebook->selection.anchorCell
                                      : nullptr;
    const RememberedSelection before = mayAsk ? RememberSelection(*notebook) : RememberedSelection();
    bool isDone = run(*notebook, call.record);
    if (mayAsk && AskToBreakStructure() && notebook) {
        RestoreSelection(*notebook, before);
        const BreakPermission permission;
        isDone = run(*notebook, call.record);
    }
    if (call.window && notebook)
        KeepSelectionShown(*notebook);
    const bool isElsewhere =
        gapBefore && notebook && notebook->selection.isGap() && notebook->selection.anchorCell == gapBefore;
    if (isDone && call.window && notebook && notebook->display && !isElsewhere &&
        !keepsScrolling(call.record.command))
        notebook->display->scrollToSelection();
    return isDone;
}

bool DoNotebookCommand(Notebook& notebook, CommandRecord const& record)
{
    CommandCall call{record, {}, notebook};
    return RunCommandHandler(call);
}

void InitNotebookCommands()
{
    InitEditingCommands();
    InitCellCommands();
    InitOptionCommands();
    InitFindCommands();
    InitGraphicsCommands();
    InitHelpCommands();
    InitNotebookMenus();
    static Everlasting<DocumentRules> rules;
    SetCommandRules(&*rules);
}
