#include "Cells/EditCell.h"
#include "Expressions/ParseExpr.h"
#include "Files/ReadCell.h"
#include "Kernels/Kernel.h"
#include "Kernels/Queue/OldOutput.h"
#include "Notebook/CellListEdit.h"
#include "Notebook/Notebook.h"

void InsertOutputCell(Kernel& kernel, KernelTask& task, ExprRef const& cell)
{
    Notebook& notebook = task.place.notebook ? *task.place.notebook : kernel.notebook();
    if (std::exchange(task.replacesOldOutput, false))
        DeleteOldOutputCells(task);
    const SYLinkHandle link(SYLoopbackOpen(ExprLinkEnvironment()));
    cell->putToLink(link.get());
    CellHandle made = ReadCellFromExpression(link.get(), notebook);
    if (!made)
        return;
    cellRecord* const next = task.place.cell ? FirstNonGeneratedCellAfter(*task.place.cell) : nullptr;
    cellRecord* const previous = next ? next->node.previous : notebook.cells.last();
    const bool isGapBefore = notebook.selection.isGap() && notebook.selection.theCell == previous &&
                             notebook.selection.cellPart == NoteSelection::BelowCell;
    cellRecord* inserted = nullptr;
    {
        CellListEdit edit(notebook, CellListEdit::Undo::None);
        inserted = &edit.insert(std::move(made), next);
    }
    // Who was about to type below the input goes on below the answer.
    if (isGapBefore)
        NoteSelectGap(notebook, *inserted, NoteSelection::BelowCell);
}

void FlushPendingOutput(Kernel&)
{}

void LabelInputCell(Kernel& kernel, KernelTask const& task)
{
    KernelOutput& output = kernel.output;
    if (output.isInputNameUsed || !task.place.cell || !task.labelsCell || output.inputName.empty())
        return;
    output.isInputNameUsed = true;
    cellRecord& cell = *task.place.cell;
    cell.label = NString(output.inputName).view();
    CellChanged(cell, CellChange::Options);
}
