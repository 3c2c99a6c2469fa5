#include "Cells/EditCell.h"

#include "Boxes/EvaluationServices.h"
#include "Cells/CellContent.h"
#include "Cells/CellRecord.h"
#include "Cells/CellScope.h"
#include "Cells/Layout/CellLayout.h"
#include "Notebook/Notebook.h"

bool EditCell(LiveRef<cellRecord> cell, UndoType type,
              std::function<bool(CellContent&, ContentSelection&)> const& change)
{
    if (!cell)
        return false;
    NoteSelection& selection = cell->notebook().selection;
    if (selection.type != NoteSelection::Content || selection.theCell != cell.get())
        return false;
    const CellScope scope(*cell);
    CellContent& content = scope.shown();
    const UndoScope undo(type, &content, [&] { return content.recordUndo(); });
    if (!change(content, *selection.content))
        return false;
    CellChanged(*cell);
    return true;
}

void CellChanged(cellRecord& cell, CellChange change)
{
    if (change != CellChange::Layout) {
        // The text in the file no longer says all: what it says beyond the change is loaded first.
        if (cell.stored)
            const CellScope scope(cell);
        cell.stored = {};
        cell.notebook().setModified(true);
        GetEvaluationServices().cellChanged(cell);
    }
    if (change == CellChange::Options)
        cell.styleGeneration = 0;
    if (cell.isInline() && cell.parentCell)
        CellChanged(*cell.parentCell, change == CellChange::Layout ? change : CellChange::Content);
    InvalidateCellLayout(cell);
}
