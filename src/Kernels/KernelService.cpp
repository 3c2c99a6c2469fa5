#include "Kernels/KernelService.h"

#include "Expressions/LinkExpr.h"
#include "Expressions/ParseExpr.h"
#include "Foundation/Assertions.h"
#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/NoLoopScope.h"
#include "Foundation/ProgramState.h"
#include "Kernels/KernelErrors.h"
#include "Kernels/Launch/LaunchKernel.h"
#include "Kernels/Packets/PacketCall.h"
#include "Kernels/Queue/EvaluationQueue.h"
#include "Platform/Dialogs/Progress.h"
#include "Platform/EventLoop.h"
#include "Platform/UserInterrupt.h"

#include <algorithm>
#include <chrono>
#include <iterator>
#include <utility>
#include <vector>

namespace {

using Clock = std::chrono::steady_clock;
constexpr std::chrono::milliseconds TimeSlice(8);
// Short answers come within the turn that asks for them, so that a queue of them runs without pause.
constexpr int MicrosecondsForAnswer = 500;
constexpr std::chrono::milliseconds RedrawInterval(50);

int nesting = 0;

bool areLinksResting = false;

void letLinksRest(bool rest)
{
    if (std::exchange(areLinksResting, rest) == rest && !rest)
        return;
    for (auto const& kernel : Kernels())
        for (KernelLink const* const link :
             {&kernel->links.main, &kernel->links.service, &kernel->links.preemptive})
            if (link->watcher)
                link->watcher->setEnabled(!rest);
}

// Packets may wait for other kernels, which serve their links in turn.
struct ServiceScope
{
    ServiceScope() { ++nesting; }
    ~ServiceScope()
    {
        if (--nesting == 0)
            letLinksRest(false);
    }
};

// Whether the kernel is there already. False too when it has gone: then it was reported.
bool isConnected(KernelRef kernel)
{
    if (kernel->links.isConnected)
        return true;
    SYLink* const link = kernel->links.main.get();
    if (!SYReady(link)) {
        CheckKernelLink(kernel); // what was to start it may have failed
        return false;
    }
    kernel->links.isConnected = SYConnect(link);
    return kernel->links.isConnected || CheckKernelLink(kernel);
}

void startNextTask(Kernel& kernel)
{
    KernelTask* const next = kernel.currentTask();
    if (next && !next->isStarted && !kernel.interrupt.isAtMenu)
        StartTask(kernel, *next);
}

bool isAnythingToStart(Kernel& kernel)
{
    KernelTask const* const next = kernel.currentTask();
    return next && !next->isStarted && !kernel.interrupt.isAtMenu;
}

// The first link with a packet that nobody else waits for, in their order; null when all are quiet.
SYLink* linkWithPacket(Kernel const& kernel)
{
    for (SYLink* const link : kernel.links.all())
        if (link != kernel.links.waitedFor && SYReady(link))
            return link;
    return nullptr;
}

bool waitsForAnswer(Kernel& kernel)
{
    const std::vector<SYLink*> links = kernel.links.all();
    return kernel.isEvaluating() && SYReadyParallel(ExprLinkEnvironment(), links.data(), int(links.size()), 0,
                                                    MicrosecondsForAnswer) >= 0;
}

// Until the time is over or the kernel is quiet; true when something is left to do.
bool serve(KernelRef kernel, Clock::time_point end)
{
    while (kernel && isConnected(kernel) && kernel) {
        if (!ServeInterrupts(kernel))
            return false;
        startNextTask(*kernel);
        if (!kernel)
            return false;
        SYLink* const link = linkWithPacket(*kernel);
        if (link) {
            const ExprRef packet = ReadExprFromLink(link);
            if (packet)
                ServePacket(kernel, link, packet);
            else if (!SkipUnreadablePacket(kernel, link))
                return false;
        } else if (!isAnythingToStart(*kernel) && !waitsForAnswer(*kernel)) {
            return false;
        }
        if (Clock::now() >= end)
            return kernel && (linkWithPacket(*kernel) || isAnythingToStart(*kernel));
    }
    return false;
}

std::vector<KernelRef> allKernels()
{
    std::vector<KernelRef> kernels;
    std::ranges::transform(Kernels(), std::back_inserter(kernels),
                           [](auto const& kernel) { return KernelRef(*kernel); });
    return kernels;
}

// Whoever leads the program wants to have what is whole: it is not served while a value that may belong there
// is waited for, unless that is its own.
bool isServed(KernelRef kernel, KernelRef waitedFor)
{
    return kernel && (!waitedFor || kernel == waitedFor || !IsParentKernel(*kernel));
}

bool serveAll(KernelRef waitedFor = {})
{
    const ServiceScope scope;
    bool isMoreToDo = false;
    for (KernelRef const kernel : allKernels())
        if (isServed(kernel, waitedFor))
            isMoreToDo |= serve(kernel, Clock::now() + TimeSlice);
    return isMoreToDo;
}

// What repeats itself in an evaluation stays held back until its end, however long it takes.
void followEvaluations()
{
    const bool isEvaluating = std::ranges::any_of(Kernels(), [](auto const& kernel) {
        KernelTask const* const task = kernel->currentTask();
        return task && task->isStarted && task->isUsersAct;
    });
    if (isEvaluating && !IsMessageCountPaused())
        BeginMessageCountPause();
    else if (!isEvaluating)
        EndMessageCountPause();
}

void showWhatChanges()
{
    static Clock::time_point lastTime;
    if (Clock::now() - lastTime < RedrawInterval)
        return;
    ProcessPendingRedraws();
    lastTime = Clock::now();
}

}

void NoteNewsOfKernel()
{
    if (nesting > 0)
        letLinksRest(true);
    else
        RequestIdlePass();
}

void ServiceKernels()
{
    if (nesting > 0)
        return;
    if (!Kernels().empty() && serveAll())
        RequestIdlePass();
    followEvaluations();
}

WaitResult WaitForKernel(KernelRef kernel, LiveRef<Notebook> const& waiting,
                         std::function<bool()> const& isDone)
{
    CheckThat(!NoLoopScope::isOpen());
    const bool hasNotebook = bool(waiting);
    while (!isDone()) {
        if (!kernel || (hasNotebook && !waiting))
            return WaitResult::Gone;
        if (IsUserInterrupting())
            return WaitResult::Interrupted;
        const std::vector<SYLink*> links = kernel->links.all();
        SYReadyParallel(ExprLinkEnvironment(), links.data(), int(links.size()), 0, 1000);
        serveAll(kernel);
        showWhatChanges();
    }
    return WaitResult::Done;
}

WaitResult WaitVisibly(KernelRef kernel, LiveRef<Notebook> const& waiting,
                       std::function<bool()> const& isDone)
{
    ProgressScope progress(u"", ProgressDelay::Short, true);
    return WaitForKernel(kernel, waiting, [&] {
        progress.show(0, 0);
        return isDone();
    });
}

bool IsStarted(KernelRef kernel)
{
    KernelTask const* const task = kernel && !kernel->isReadyForDynamics ? kernel->currentTask() : nullptr;
    return !task || task->isUsersAct || kernel->calledOn;
}
