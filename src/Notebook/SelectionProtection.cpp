#include "Notebook/SelectionProtection.h"

#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/Typeset/FieldEditing.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/Notebook.h"
#include "Notebook/NotebookSelection.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Dialogs/DesktopAlert.h"

#include <algorithm>

namespace {

bool isOverridden = false;

bool isOff(CellStyle const* style, StyleOption option)
{
    return !isOverridden && !GetCellStyleBool(style, option);
}

bool isBusy(Cell const& cell)
{
    return cell.queuedEvaluations + cell.runningEvaluations > 0;
}

bool isContentProtected(Notebook const& notebook)
{
    NotebookSelection const& selection = notebook.selection;
    const CellScope scope(*selection.anchorCell);
    return !isOverridden && !scope.shown().isEditable(*selection.content);
}

bool areCellsProtected(Notebook& notebook, SelectionChange change)
{
    const StyleOption option =
        change == SelectionChange::Delete ? StyleOption::Deletable : StyleOption::Editable;
    CellStyle const* const style = notebook.style();
    if (isOff(style, option) || isOff(style, StyleOption::Editable))
        return true;
    // For several cells only the notebook is asked.
    if (Cell* const only = notebook.selection.anchorCell;
        change == SelectionChange::Edit && notebook.selection.type == NotebookSelection::AtCell) {
        return isOff(only->style(), option);
    }
    return change == SelectionChange::Delete && std::ranges::any_of(SelectedCells(notebook), [&](Cell* cell) {
               return cell->isNative && isOff(cell->style(), option);
           });
}

}

bool ConfirmNotebookEdit(Notebook& notebook)
{
    if (notebook.fileKind != Notebook::FileKind::ViewerNotebook || isOverridden)
        return true;
    const LiveRef<Notebook> asked = notebook;
    const AlertButton answer = AskYesOrNo({.parent = notebook.window()}, TextResource::openViewerNotebookText,
                                          TextResource::noMessage);
    if (answer != AlertButton::YesByDefault || !asked)
        return false;
    notebook.fileKind = Notebook::FileKind::Notebook;
    notebook.needsNewName = true;
    return true;
}

bool IsSelectionProtected(Notebook& notebook, SelectionChange change)
{
    const bool fillsField = change != SelectionChange::Options && IsInField(notebook);
    if (!fillsField && !ConfirmNotebookEdit(notebook))
        return true;
    NotebookSelection const& selection = notebook.selection;
    if (notebook.isTemplate && selection.type != NotebookSelection::None) {
        ReportError(TextResource::templateNotebookNotEditable);
        return true;
    }
    if (selection.type == NotebookSelection::EmptyNotebook || selection.isGap())
        return isOff(notebook.style(), StyleOption::Editable);
    // Options belong to the cell, wherever in it the caret stands.
    const bool isContent = selection.type == NotebookSelection::Content && change != SelectionChange::Options;
    if (isContent ? isContentProtected(notebook) : areCellsProtected(notebook, change)) {
        ReportError(change == SelectionChange::Delete && !isContent ? TextResource::selectionNotDeletable
                                                                    : TextResource::selectionNotEditable);
        return true;
    }
    // Who fills in fields goes on while a button works.
    const bool isWaitedFor =
        change == SelectionChange::Edit && !isOverridden && !fillsField &&
        std::ranges::any_of(SelectedCells(notebook), [](Cell const* cell) { return isBusy(*cell); });
    if (isWaitedFor)
        ReportError(TextResource::selectionIsBusy);
    return isWaitedFor;
}

ProtectionOverride::ProtectionOverride() : setting(isOverridden, true)
{}
