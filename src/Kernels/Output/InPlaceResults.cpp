#include "Kernels/Output/InPlaceResults.h"

#include "Cells/CellOperations.h"
#include "Cells/EvaluationInput.h"
#include "Expressions/ParseExpr.h"
#include "Files/ReadCell.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/TextResourceNames.h"
#include "Kernels/KernelTask.h"
#include "Notebook/CellGroups.h"
#include "Notebook/CellListEdit.h"
#include "Notebook/Clipboard/ClipboardCommands.h"
#include "Notebook/SelectionProtection.h"
#include "Synaptor/Handles.h"

#include <optional>
#include <string_view>
#include <utility>

namespace {

// What the user has selected elsewhere, while something is changed here.
class SelectionElsewhere
{
public:
    SelectionElsewhere(Notebook& notebook, Cell const& here) : notebook(notebook)
    {
        if (notebook.selection.type != NotebookSelection::Content || notebook.selection.anchorCell != &here)
            selection = RememberSelection(notebook);
    }
    ~SelectionElsewhere()
    {
        if (notebook && selection)
            RestoreSelection(*notebook, *selection);
    }
    SelectionElsewhere(SelectionElsewhere const&) = delete;
    SelectionElsewhere& operator=(SelectionElsewhere const&) = delete;

private:
    LiveRef<Notebook> const notebook;
    std::optional<RememberedSelection> selection;
};

// Who stops an evaluation keeps what was to be evaluated.
bool isAborted(ExprObject const* result)
{
    while (result->hasHead("BoxData") && result->length() > 0)
        result = result->part(1);
    return result->text() && result->text() == std::string_view("$Aborted");
}

// Some styles want the cell to be seen as it was, too.
void keepCopy(Cell& cell)
{
    CellOwner copy = DuplicateUnchanged(cell, cell.notebook());
    copy->group.reset();
    CellListEdit(cell.notebook()).insert(std::move(copy), &cell);
}

}

void ReplaceEvaluatedSelection(KernelTask& task, ExprObject const* result)
{
    if (!task.place.cell || !task.labelsCell || isAborted(result))
        return;
    Cell& cell = *task.place.cell;
    Notebook& notebook = cell.notebook();
    Clipboard pasted;
    const SYLinkHandle link(SYLoopbackOpen(ExprLinkEnvironment()));
    ResultAsIn(cell, result)->putToLink(link.get());
    CellOwner piece = ReadCellFromExpression(link.get(), pasted.notebook());
    if (!piece)
        return;
    KernelTask::SelectedPart& part = *task.selectedPart();
    if (!part.selection.isInside(cell))
        return;
    const SelectionElsewhere own(notebook, cell);
    RestoreSelection(notebook, part.selection);
    if (notebook.selection.type != NotebookSelection::Content)
        return;
    // Other forms have brackets, or none, as the formula needs them by itself.
    if (task.is<KernelTask::Conversion>() && !SelectionIsPartOfFormula(notebook.selection))
        return ReportError(TextResource::valueChangesFormula);
    const UndoScope whole(notebook.changes());
    if (std::exchange(part.keepsCopyOfCell, false))
        keepCopy(OutermostCell(cell));
    pasted.setPiece(std::move(piece));
    {
        const ProtectionOverride written; // the cell is busy with this very evaluation
        PasteFromClipboard(notebook, pasted,
                           {.placement = part.placement, .addedBrackets = AddedBrackets::Everything});
    }
    // A further answer comes behind this one.
    part.selection = RememberSelection(notebook);
    part.selection.range.start = part.selection.range.end;
    const bool isBefore = part.placement == SelectionAfterInsert::BeforeCell;
    if (task.place.cell && (isBefore || part.placement == SelectionAfterInsert::AfterCell))
        SelectGap(notebook, OutermostCell(cell),
                  isBefore ? NotebookSelection::AboveCell : NotebookSelection::BelowCell);
    task.labelsCell = true;
}
