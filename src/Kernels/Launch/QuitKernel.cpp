#include "Expressions/ParseExpr.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Everlasting.h"
#include "Foundation/String.h"
#include "Foundation/System/MainLoop.h"
#include "Foundation/System/Processes.h"
#include "Foundation/TextResourceNames.h"
#include "Kernels/Dynamic/KernelValues.h"
#include "Kernels/KernelRequests.h"
#include "Kernels/KernelService.h"
#include "Kernels/Launch/LaunchKernel.h"
#include "Kernels/Output/InputDialog.h"
#include "Kernels/Queue/EvaluationQueue.h"
#include "Kernels/Queue/InitializationCells.h"
#include "Notebook/View/NotebookWindow.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/MenuRefresh.h"
#include "Synaptor/Programs.h"

#include <algorithm>
#include <csignal>
#include <deque>

namespace {

using TaskQueue = std::deque<std::unique_ptr<KernelTask>>;

bool isWaitingInput(std::unique_ptr<KernelTask> const& task)
{
    return !task->isStarted && !task->isLevel && task->isUsersAct;
}

// A kernel that never got to evaluate anything takes its queue along: the next one would fail as well.
bool leavesQueue(Kernel const& kernel)
{
    return !kernel.isStartingUp &&
           !GetCellStyleBool(GetGlobalCellStyle(), StyleOption::ClearEvaluationQueueOnKernelQuit);
}

TaskQueue takeQueue(Kernel& kernel)
{
    TaskQueue waiting;
    if (!leavesQueue(kernel))
        return waiting;
    for (std::unique_ptr<KernelTask>& task : kernel.root.queue)
        if (isWaitingInput(task))
            waiting.push_back(std::move(task));
    std::erase(kernel.root.queue, nullptr);
    return waiting;
}

// Those in which the kernel was told the initialization cells first.
std::vector<LiveRef<Notebook>> initializedNotebooks(TaskQueue const& tasks)
{
    std::vector<LiveRef<Notebook>> notebooks;
    for (std::unique_ptr<KernelTask> const& task : tasks) {
        LiveRef<Notebook> const& notebook = task->place.notebook;
        if (notebook && std::ranges::find(notebooks, notebook) == notebooks.end() && IsInitialized(*notebook))
            notebooks.push_back(notebook);
    }
    return notebooks;
}

// The new kernel knows nothing of what the old one was told.
void startAgain(char const* name, TaskQueue waiting, std::vector<LiveRef<Notebook>> const& initialized)
{
    const KernelRef successor = FindKernel(name, Launch::IfNeeded);
    for (LiveRef<Notebook> const& notebook : initialized)
        if (successor && notebook)
            EvaluateInitializationCells(*notebook);
    for (std::unique_ptr<KernelTask>& task : waiting) {
        if (!successor)
            return;
        task->hasSettings = false;
        QueueTask(*successor, std::move(task));
    }
}

// One that hears nothing any more ends all the same.
void endLater(int program, pid_t loginScript)
{
    constexpr double patience = 3;
    static Everlasting<std::vector<std::unique_ptr<MainLoop::Timer>>> timers;
    if ((program == 0 && loginScript == 0) || !GetMainLoop())
        return;
    for (const int signal : {SIGTERM, SIGKILL}) {
        timers->push_back(GetMainLoop()->makeTimer([=] {
            SYSignalProgram(ExprLinkEnvironment(), program, signal);
            SignalShellCommand(loginScript, signal);
        }));
        timers->back()->start(signal == SIGTERM ? patience : 2 * patience, false);
    }
}

// What it has said there of its work is no longer true.
void clearStatusTexts(Kernel& kernel)
{
    ForEachTask(kernel.root, [](KernelTask const& task) {
        if (task.isStarted && task.place.notebook)
            ShowStatusText(*task.place.notebook, {});
    });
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

bool TakesInputsAlong(Kernel const& kernel)
{
    return !leavesQueue(kernel) && std::ranges::any_of(kernel.root.queue, isWaitingInput);
}

void QuitKernel(KernelRef kernel, bool isAsked)
{
    if (!kernel)
        return;
    char const* const name = kernel->name;
    const bool isParent = IsParentKernel(*kernel);
    if (!isAsked && kernel->isStartingUp)
        NoteFailedStart(name);
    const bool isEndedByValue = !isAsked && NoteKernelEnded(*kernel);
    TaskQueue waiting = isAsked ? TaskQueue() : takeQueue(*kernel);
    const std::vector<LiveRef<Notebook>> initialized = initializedNotebooks(waiting);
    CloseInterruptDialog(*kernel);
    CloseInputDialog(*kernel);
    clearStatusTexts(*kernel);
    sayGoodbye(*kernel);
    endLater(SYLinkProgram(kernel->links.main.get()), kernel->process);
    RemoveKernel(*kernel);
    InvalidateMenus();
    if (!waiting.empty())
        startAgain(name, std::move(waiting), initialized);
    if (isEndedByValue)
        ReportError(TextResource::valueEndedKernel, String(name).toUTF8());
    if (isParent && !StaysWithoutParent)
        QuitForKernel();
}
