#include "Notebook/SelectionProtection.h"

#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/Typeset/FieldEditing.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/Notebook.h"
#include "Notebook/NoteSelection.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Dialogs/MacAlert.h"

#include <algorithm>

namespace {

int overrides = 0;

bool isOff(sCellStyle const* style, CellStyleCommand option)
{
    return overrides == 0 && !GetCellStyleBool(style, option);
}

bool isBusy(cellRecord const& cell)
{
    return cell.queuedEvaluations + cell.runningEvaluations > 0;
}

bool isContentProtected(Notebook const& notebook)
{
    NoteSelection const& selection = notebook.selection;
    const CellScope scope(*selection.theCell);
    return overrides == 0 && !scope.shown().isEditable(*selection.content);
}

bool areCellsProtected(Notebook& notebook, SelectionChange change)
{
    const CellStyleCommand option =
        change == SelectionChange::Delete ? CellStyleCommand::Deletable : CellStyleCommand::Editable;
    sCellStyle const* const style = notebook.style();
    if (isOff(style, option) || isOff(style, CellStyleCommand::Editable))
        return true;
    // For several cells only the notebook is asked.
    if (cellRecord* const only = notebook.selection.theCell;
        change == SelectionChange::Edit && notebook.selection.type == NoteSelection::Cell) {
        return isOff(only->style(), option);
    }
    return change == SelectionChange::Delete &&
           std::ranges::any_of(SelectedCells(notebook), [&](cellRecord* cell) {
               return cell->isNative && isOff(cell->style(), option);
           });
}

}

bool NoteConfirmEdit(Notebook& notebook)
{
    if (notebook.fileKind != Notebook::FileKind::ViewerNotebook || overrides > 0)
        return true;
    const LiveRef<Notebook> asked = notebook;
    const NoteDialogButton answer =
        zAlert({.parent = notebook.window()}, TextResource::openViewerNotebookText, TextResource::noMessage);
    if (answer != NoteDialogButton::YesByDefault || !asked)
        return false;
    notebook.fileKind = Notebook::FileKind::Notebook;
    notebook.needsNewName = true;
    return true;
}

bool NoteSelectionIsProtected(Notebook& notebook, SelectionChange change)
{
    const bool fillsField = change != SelectionChange::Options && IsInField(notebook);
    if (!fillsField && !NoteConfirmEdit(notebook))
        return true;
    NoteSelection const& selection = notebook.selection;
    if (notebook.isTemplate && selection.type != NoteSelection::None) {
        ReportError(TextResource::templateNotebookNotEditable);
        return true;
    }
    if (selection.type == NoteSelection::EmptyNotebook || selection.isGap())
        return isOff(notebook.style(), CellStyleCommand::Editable);
    // Options belong to the cell, wherever in it the caret stands.
    const bool isContent = selection.type == NoteSelection::Content && change != SelectionChange::Options;
    if (isContent ? isContentProtected(notebook) : areCellsProtected(notebook, change)) {
        ReportError(change == SelectionChange::Delete && !isContent ? TextResource::selectionNotDeletable
                                                                    : TextResource::selectionNotEditable);
        return true;
    }
    // Who fills in fields goes on while a button works.
    const bool isWaitedFor =
        change == SelectionChange::Edit && overrides == 0 && !fillsField &&
        std::ranges::any_of(SelectedCells(notebook), [](cellRecord const* cell) { return isBusy(*cell); });
    if (isWaitedFor)
        ReportError(TextResource::selectionIsBusy);
    return isWaitedFor;
}

ProtectionOverride::ProtectionOverride()
{
    ++overrides;
}

ProtectionOverride::~ProtectionOverride()
{
    --overrides;
}
