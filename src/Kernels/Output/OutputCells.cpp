#include "Expressions/ParseExpr.h"
#include "Files/ReadCell.h"
#include "Kernels/Kernel.h"
#include "Notebook/CellListEdit.h"
#include "Notebook/Notebook.h"
#include "Options/CellStyle.h"

void InsertOutputCell(Kernel& kernel, KernelTask& task, ExprRef const& cell)
{
    Notebook& notebook = task.place.notebook ? *task.place.notebook : kernel.notebook();
    const SYLinkHandle link(SYLoopbackOpen(ExprLinkEnvironment()));
    cell->putToLink(link.get());
    CellHandle made = ReadCellFromExpression(link.get(), notebook);
    if (!made)
        return;
    cellRecord* next = task.place.cell ? task.place.cell->node.next : nullptr;
    while (next && GetCellStyleBool(next->effectiveStyle, CellStyleCommand::GeneratedCell))
        next = next->node.next;
    CellListEdit edit(notebook, CellListEdit::Undo::None);
    edit.insert(std::move(made), next);
}
