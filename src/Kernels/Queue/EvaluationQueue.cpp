#include "Kernels/Queue/EvaluationQueue.h"

#include "Notebook/Notebook.h"
#include "Notebook/NoteSelection.h"
#include "Options/CellStyle.h"
#include "Platform/EventLoop.h"

namespace {

bool isEvaluatable(cellRecord& cell)
{
    return GetCellStyleBool(cell.effectiveStyle, CellStyleCommand::Evaluatable);
}

bool isGenerated(cellRecord const& cell)
{
    return GetCellStyleBool(cell.effectiveStyle, CellStyleCommand::GeneratedCell);
}

cellRecord* nextToWorkIn(cellRecord& cell)
{
    cellRecord* next = cell.node.next;
    while (next && isGenerated(*next))
        next = next->node.next;
    return next;
}

void queueCell(Notebook& notebook, cellRecord& cell)
{
    const TaskPlace place = {notebook, cell};
    Kernel* const kernel = KernelForPlace(place, Launch::IfNeeded);
    if (!kernel)
        return;
    auto task = std::make_unique<KernelTask>();
    task->kind = TaskKind::Cell;
    task->place = place;
    task->needsSettings = true;
    QueueTask(*kernel, std::move(task));
}

}

void EvaluateSelectedCells(Notebook& notebook, EvaluationRequest const&)
{
    std::vector<LiveRef<cellRecord>> cells;
    for (cellRecord* const cell : SelectedCells(notebook))
        if (isEvaluatable(*cell))
            cells.emplace_back(*cell);
    if (cells.empty())
        return;
    for (LiveRef<cellRecord> const& cell : cells)
        if (cell)
            queueCell(notebook, *cell);
    if (cells.back())
        NoteSelectGapBefore(notebook, nextToWorkIn(*cells.back()));
}

void RemoveSelectedCellsFromQueues(Notebook&)
{}

KernelTask& QueueTask(Kernel& kernel, std::unique_ptr<KernelTask> task, bool isFirst)
{
    PostTickleEvent();
    return AddTask(kernel.level(), std::move(task), isFirst);
}

KernelTask& QueueCommand(Kernel& kernel, ExprRef command, bool isFirst)
{
    auto task = std::make_unique<KernelTask>();
    task->content = std::move(command);
    task->isUsersAct = false;
    return QueueTask(kernel, std::move(task), isFirst);
}
