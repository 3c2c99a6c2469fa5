#include "Notebook/EditingCommands.h"

#include "Boxes/EvaluationServices.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/InlineCell.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Typeset/BoxSelection.h"
#include "Editing/Undo.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/CellGroups.h"
#include "Notebook/ChangeTime.h"
#include "Notebook/Clipboard/ClipboardCommands.h"
#include "Notebook/Input/CompleteName.h"
#include "Notebook/Notebook.h"
#include "Notebook/NotebookCommands.h"
#include "Notebook/NotebookWindows.h"
#include "Notebook/View/CellBrackets.h"
#include "Options/CommandNumbers.h"
#include "Platform/DesktopEvent.h"
#include "Platform/Dialogs/ItemDialog.h"
#include "Platform/EventTracker.h"
#include "Platform/KeyEventTranslation.h"
#include "Resources/TextResources.h"

namespace {

template <bool (UndoHistory::*exchange)()>
bool exchangeStep(Notebook& notebook)
{
    if (exchange == &UndoHistory::undo && TakeBackCaretJump(notebook))
        return true;
    const RememberedSelection before = RememberSelection(notebook);
    if (!(notebook.changes().*exchange)()) {
        // Its key is pressed with nothing to do again, too.
        if (exchange != &UndoHistory::redo)
            ReportError(TextResource::cantUndoThat);
    } else if (notebook.changes().isAsSaved() && !HoldsChosenValues(notebook))
        notebook.setModified(false);
    // The user stays where he is when a cell in a closed group has changed.
    NotebookSelection const& selection = notebook.selection;
    if (selection.type == NotebookSelection::Content && OutermostCell(*selection.anchorCell).isHidden)
        RestoreSelection(notebook, before);
    EnterSelectedItem(notebook);
    NoteWorkedHere(notebook);
    KeepSelectionShown(notebook);
    return true;
}

template <bool (UndoHistory::*isPossible)() const>
bool hasStep(CommandCall const& call)
{
    return call.notebook() && (call.notebook()->changes().*isPossible)();
}

bool editing(Notebook& notebook, CommandRecord const& record)
{
    if (record.command == CommandOrOption::InsertChar && !record.text.isEmpty()) {
        TypeTextAtSelection(notebook, record.text.view());
        return true;
    }
    return DoEditingCommand(notebook, record.command, record.count) < record.count;
}

bool completeName(Notebook& notebook, CommandRecord const& record)
{
    return CompleteName(notebook, record.keyword() == "True" ? CompletionChoice::FromMenu
                                                             : CompletionChoice::CommonPart);
}

// Changes how the content stands there, and not what it is.
bool wrapLinesAgain(Notebook& notebook, CommandRecord const& record)
{
    if (!notebook.selection.content)
        return false;
    const CellScope scope(*notebook.selection.anchorCell);
    return scope.shown().doCommand(*notebook.selection.content, record.command, 1) == 0;
}

// Around the selection, or with it, as only the content can do it.
bool editContent(Notebook& notebook, CommandRecord const& record)
{
    return notebook.selection.content && DoEditingCommand(notebook, record.command, 1) == 0;
}

// Of boxes that only place or restyle what is in them; null when not exactly one is selected.
Box const* selectedWrapper(Notebook& notebook)
{
    Selection* const boxes = SelectionInBoxes(notebook.selection);
    Box const* const selected = boxes && boxes->isRange() ? boxes->selectedBox() : nullptr;
    return selected && selected->is(BoxFlag::PassThrough) ? selected : nullptr;
}

bool isWrapperSelected(CommandCall const& call)
{
    return call.notebook() && selectedWrapper(*call.notebook());
}

String titleOfReplaceParent(CommandCall const& call)
{
    Box const* const wrapper = call.notebook() ? selectedWrapper(*call.notebook()) : nullptr;
    const std::string start = GetTextResource(TextResource::replaceParentPrefix).value_or("");
    return wrapper ? String(FromUTF8(start + wrapper->type().name)) : String();
}

constexpr CommandHandler Handlers[] = {
    {CommandOrOption::Undo, OnNotebook<exchangeStep<&UndoHistory::undo>>, hasStep<&UndoHistory::canUndo>},
    {CommandOrOption::Redo, OnNotebook<exchangeStep<&UndoHistory::redo>>, hasStep<&UndoHistory::canRedo>},
    {{CommandOrOption::Cut, CommandOrOption::SelectionSaveSpecial}, OnNotebook<DoClipboardCommand>},
    {{CommandOrOption::InsertChar, CommandOrOption::Dump}, OnNotebook<editing>},
    {CommandOrOption::CompleteSelection, OnNotebook<completeName>},
    {CommandOrOption::TemplateSelection, OnNotebook<InsertCallTemplate>},
    {CommandOrOption::ExpressionLinewrap, OnNotebook<wrapLinesAgain>},
    {CommandOrOption::ReplaceParent, OnNotebook<editContent>, nullptr, nullptr, titleOfReplaceParent},
    {CommandOrOption::DeleteInvisible, OnNotebook<editContent>, isWrapperSelected},
    {{CommandOrOption::CellParenthesize, CommandOrOption::CellUnbracket}, OnNotebook<editContent>},
    {{CommandOrOption::CellBalance, CommandOrOption::CellDeleteIndent}, OnNotebook<editContent>},
};

}

void InitEditingCommands()
{
    AddCommandHandlers(Handlers);
}

// Who follows commands hears of those that are more than typing.
static bool doKeyCommand(Notebook& notebook, CommandRecord const& record)
{
    const bool isTyping =
        CommandOrOption::InsertChar <= record.command && record.command <= CommandOrOption::Dump;
    return isTyping || !notebook.window() ? DoNotebookCommand(notebook, record)
                                          : RunCommand(notebook.window(), record);
}

// Escape puts away what the program tells beside the notebook, and also does what it is for there.
static bool closesDialog(Notebook& notebook, CommandRecord const& record)
{
    if (record.command != CommandOrOption::ShortNameDelimiter)
        return false;
    if (ItemDialog* const messages = FindDialogWindow(DialogID::Errors))
        messages->close();
    return IsDialogWindow(notebook) && !notebook.isOn(StyleOption::Editable) &&
           RunCommand(notebook.window(), {.command = CommandOrOption::Close});
}

// Some keys do something else in graphics and in fields.
static KeyContext contextOf(NotebookSelection const& selection)
{
    auto* const place = dynamic_cast<BoxSelection*>(selection.content.get());
    if (!place)
        return KeyContext::Plain;
    return place->boxes.isInsideGraphics()          ? KeyContext::GraphicsElements
           : place->boxes.isGraphicsSelection(true) ? KeyContext::Graphics
           : place->boxes.parentInputField()        ? KeyContext::EditableBox
                                                    : KeyContext::Plain;
}

static std::vector<CommandRecord> commandsOfKey(NotebookSelection const& selection, DesktopEvent const& event)
{
    constexpr int anyCellType = 0;
    const int cellType = selection.content ? int(selection.anchorCell->type) : anyCellType;
    return TranslateKeyEvent(cellType, contextOf(selection), event);
}

static bool trackKey(Notebook& notebook, DesktopEvent const& event, TrackerPhase phase)
{
    const std::vector<CommandRecord> commands = commandsOfKey(notebook.selection, event);
    return EventTrackerList::shared().trackKeyDown(
        notebook.window(), event, commands.empty() ? CommandRecord() : commands.front(), phase);
}

// Trackers, event functions and commands may close the notebook.
bool HandleNotebookKey(Notebook& notebook, DesktopEvent const& event)
{
    const LiveRef<Notebook> open = notebook;
    if (trackKey(notebook, event, TrackerPhase::Before) || !open ||
        GetEvaluationServices().offerEvent(notebook, notebook.selection.anchorCell, event) || !open)
        return true;
    bool isDone = false;
    for (CommandRecord const& record : commandsOfKey(notebook.selection, event))
        isDone = (open && (closesDialog(*open, record) || doKeyCommand(*open, record))) || isDone;
    return isDone || !open || trackKey(notebook, event, TrackerPhase::After);
}
