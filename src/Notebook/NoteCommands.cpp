#include "Notebook/NoteCommands.h"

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
#include "Platform/Dialogs/NoteDialog.h"
#include "Platform/EventTracker.h"
#include "Platform/KeyEventTranslation.h"
#include "Platform/MacEvent.h"
#include "Resources/TextResources.h"

namespace {

template <bool (UndoHistory::*exchange)()>
bool exchangeStep(Notebook& notebook)
{
    if (exchange == &UndoHistory::undo && NoteTakeBackWay(notebook))
        return true;
    const SavedSelection before = NoteSaveSelection(notebook);
    if (!(notebook.changes().*exchange)()) {
        // Its key is pressed with nothing to do again, too.
        if (exchange != &UndoHistory::redo)
            ReportError(TextResource::cantUndoThat);
    } else if (notebook.changes().isAsSaved() && !HoldsChosenValues(notebook))
        notebook.setModified(false);
    // The user stays where he is when a cell in a closed group has changed.
    NoteSelection const& selection = notebook.selection;
    if (selection.type == NoteSelection::Content && OutermostCell(*selection.theCell).isHidden)
        NoteRestoreSelection(notebook, before);
    EnterSelectedItem(notebook);
    NoteWorkedHere(notebook);
    NoteKeepSelectionShown(notebook);
    return true;
}

template <bool (UndoHistory::*isPossible)() const>
bool hasStep(CommandCall const& call)
{
    return call.notebook() && (call.notebook()->changes().*isPossible)();
}

bool editing(Notebook& notebook, MenuCommandRecord const& record)
{
    if (record.command == NMenuCommand::InsertChar && !record.text.isEmpty()) {
        NoteTypeText(notebook, record.text.view());
        return true;
    }
    return NoteEditingCommand(notebook, record.command, record.count) < record.count;
}

bool completeName(Notebook& notebook, MenuCommandRecord const& record)
{
    return CompleteName(notebook, record.keyword() == "True" ? CompletionChoice::FromMenu
                                                             : CompletionChoice::CommonPart);
}

// Changes how the content stands there, and not what it is.
bool wrapLinesAgain(Notebook& notebook, MenuCommandRecord const& record)
{
    if (!notebook.selection.content)
        return false;
    const CellScope scope(*notebook.selection.theCell);
    return scope.shown().doCommand(*notebook.selection.content, record.command, 1) == 0;
}

// Around the selection, or with it, as only the content can do it.
bool editContent(Notebook& notebook, MenuCommandRecord const& record)
{
    return notebook.selection.content && NoteEditingCommand(notebook, record.command, 1) == 0;
}

// Of boxes that only place or restyle what is in them; null when not exactly one is selected.
Box const* selectedWrapper(Notebook& notebook)
{
    Selection* const boxes = SelectionInBoxes(notebook.selection);
    Box const* const selected = boxes && boxes->isRange() ? boxes->selectedBox() : nullptr;
    return selected && selected->is(BoxFlag::Admin) ? selected : nullptr;
}

bool isWrapperSelected(CommandCall const& call)
{
    return call.notebook() && selectedWrapper(*call.notebook());
}

NString titleOfReplaceParent(CommandCall const& call)
{
    Box const* const wrapper = call.notebook() ? selectedWrapper(*call.notebook()) : nullptr;
    const std::string start = GetTextResource(TextResource::replaceParentPrefix).value_or("");
    return wrapper ? NString(FromUTF8(start + wrapper->type().name)) : NString();
}

constexpr CommandHandler Handlers[] = {
    {NMenuCommand::Undo, OnNotebook<exchangeStep<&UndoHistory::undo>>, hasStep<&UndoHistory::canUndo>},
    {NMenuCommand::Redo, OnNotebook<exchangeStep<&UndoHistory::redo>>, hasStep<&UndoHistory::canRedo>},
    {{NMenuCommand::Cut, NMenuCommand::SelectionSaveSpecial}, OnNotebook<DoClipboardCommand>},
    {{NMenuCommand::InsertChar, NMenuCommand::Dump}, OnNotebook<editing>},
    {NMenuCommand::CompleteSelection, OnNotebook<completeName>},
    {NMenuCommand::TemplateSelection, OnNotebook<InsertCallTemplate>},
    {NMenuCommand::ExpressionLinewrap, OnNotebook<wrapLinesAgain>},
    {NMenuCommand::ReplaceParent, OnNotebook<editContent>, nullptr, nullptr, titleOfReplaceParent},
    {NMenuCommand::DeleteInvisible, OnNotebook<editContent>, isWrapperSelected},
    {{NMenuCommand::CellParenthesize, NMenuCommand::CellUnbracket}, OnNotebook<editContent>},
    {{NMenuCommand::CellBalance, NMenuCommand::CellDeleteIndent}, OnNotebook<editContent>},
};

}

void InitEditingCommands()
{
    AddCommandHandlers(Handlers);
}

// Who follows commands hears of those that are more than typing.
static bool doKeyCommand(Notebook& notebook, MenuCommandRecord const& record)
{
    const bool isTyping = NMenuCommand::InsertChar <= record.command && record.command <= NMenuCommand::Dump;
    return isTyping || !notebook.window() ? DoNoteCommand(notebook, record)
                                          : DoMenuCommand(notebook.window(), record);
}

// Escape puts away what the program tells beside the notebook, and also does what it is for there.
static bool closesDialog(Notebook& notebook, MenuCommandRecord const& record)
{
    if (record.command != NMenuCommand::ShortNameDelimiter)
        return false;
    if (NoteDialog* const messages = FindDialogWindow(DialogID::Errors))
        messages->close();
    return IsDialogWindow(notebook) && !notebook.isOn(CellStyleCommand::Editable) &&
           DoMenuCommand(notebook.window(), {.command = NMenuCommand::Close});
}

// Some keys do something else in graphics and in fields.
static KeyContext contextOf(NoteSelection const& selection)
{
    auto* const place = dynamic_cast<BoxSelection*>(selection.content.get());
    if (!place)
        return KeyContext::Plain;
    return place->boxes.isInsideGraphics()          ? KeyContext::GraphicsElements
           : place->boxes.isGraphicsSelection(true) ? KeyContext::Graphics
           : place->boxes.parentInputField()        ? KeyContext::EditableBox
                                                    : KeyContext::Plain;
}

static std::vector<MenuCommandRecord> commandsOfKey(NoteSelection const& selection, MacEvent const& event)
{
    constexpr int anyCellType = 0;
    const int cellType = selection.content ? int(selection.theCell->type) : anyCellType;
    return TranslateKeyEvent(cellType, contextOf(selection), event);
}

static bool trackKey(Notebook& notebook, MacEvent const& event, TrackerPhase phase)
{
    const std::vector<MenuCommandRecord> commands = commandsOfKey(notebook.selection, event);
    return EventTrackerList::shared().trackKeyDown(
        notebook.window(), event, commands.empty() ? MenuCommandRecord() : commands.front(), phase);
}

// Trackers, event functions and commands may close the notebook.
bool NoteKey(Notebook& notebook, MacEvent const& event)
{
    const LiveRef<Notebook> open = notebook;
    if (trackKey(notebook, event, TrackerPhase::Before) || !open ||
        GetEvaluationServices().offerEvent(notebook, notebook.selection.theCell, event) || !open)
        return true;
    bool isDone = false;
    for (MenuCommandRecord const& record : commandsOfKey(notebook.selection, event))
        isDone = (open && (closesDialog(*open, record) || doKeyCommand(*open, record))) || isDone;
    return isDone || !open || trackKey(notebook, event, TrackerPhase::After);
}
