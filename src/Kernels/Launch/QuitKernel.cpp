#include "Kernels/KernelService.h"
#include "Kernels/Launch/LaunchKernel.h"
#include "Kernels/Output/InputDialog.h"
#include "Kernels/Queue/EvaluationQueue.h"
#include "Options/GlobalStyles.h"
#include "Platform/MenuRefresh.h"

#include <deque>

namespace {

using TaskQueue = std::deque<std::unique_ptr<KernelTask>>;

// Evaluations that had not begun. A kernel that never got to evaluate anything takes its queue along: the
// next one would fail as well.
TaskQueue takeQueue(Kernel& kernel)
{
    TaskQueue waiting;
    const bool isDropped =
        GetCellStyleBool(GetGlobalCellStyle(), CellStyleCommand::ClearEvaluationQueueOnKernelQuit);
    if (isDropped || kernel.isStartingUp)
        return waiting;
    for (std::unique_ptr<KernelTask>& task : kernel.root.queue)
        if (!task->isStarted && !task->isLevel && task->isUsersAct)
            waiting.push_back(std::move(task));
    std::erase(kernel.root.queue, nullptr);
    return waiting;
}

void sayGoodbye(Kernel const& kernel)
{
    SYLink* const link = kernel.links.main.get();
    if (!link || !kernel.links.isConnected)
        return;
    SYClearError(link);
    if (SYError(link) == SYErrorNone)
        SYPutMessage(link, SYMessageTerminate);
    SYFlush(link);
}

}

void QuitKernel(KernelRef kernel, bool isAsked)
{
    if (!kernel)
        return;
    char const* const name = kernel->name;
    TaskQueue waiting = isAsked ? TaskQueue() : takeQueue(*kernel);
    CloseInterruptDialog(*kernel);
    CloseInputDialog(*kernel);
    sayGoodbye(*kernel);
    RemoveKernel(*kernel);
    InvalidateMenus();
    if (waiting.empty())
        return;
    if (Kernel* const successor = FindKernel(name, Launch::IfNeeded))
        for (std::unique_ptr<KernelTask>& task : waiting)
            QueueTask(*successor, std::move(task));
}
