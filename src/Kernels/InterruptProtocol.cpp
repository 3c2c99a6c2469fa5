#include "Kernels/InterruptProtocol.h"

#include "Expressions/MakeExpr.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/String.h"
#include "Foundation/TextResourceNames.h"
#include "Kernels/Kernel.h"
#include "Kernels/KernelErrors.h"
#include "Kernels/Queue/EvaluationQueue.h"
#include "Platform/EventLoop.h"
#include "Platform/MenuRefresh.h"

#include <utility>

namespace {

constexpr std::chrono::milliseconds MessageInterval(200);

bool sendMessage(KernelRef kernel, SYMessageCode message)
{
    InterruptProtocol& asked = kernel->interrupt;
    const auto now = std::chrono::steady_clock::now();
    const bool isDue = now >= asked.nextMessage;
    if (isDue)
        asked.nextMessage = now + MessageInterval;
    if (MainLoop* const loop = GetMainLoop()) {
        if (!asked.messageTimer)
            asked.messageTimer = loop->makeTimer(RequestIdlePass);
        // Also when it has fired a little early: nothing else would bring the next message.
        asked.messageTimer->start(std::chrono::duration<double>(asked.nextMessage - now).count(), false);
    }
    if (!isDue)
        return true;
    if (++asked.unheardMessages == InterruptProtocol::PatientMessages)
        ReportError(TextResource::kernelDoesNotStop, String(kernel->name).toUTF8());
    SYPutMessage(kernel->links.main.get(), message);
    SYFlush(kernel->links.main.get());
    return CheckKernelLink(kernel);
}

// What was asked for before the menu came answers it.
std::string answerAtMenu(InterruptProtocol& asked)
{
    if (std::exchange(asked.wantsAbort, false))
        return "a";
    if (std::exchange(asked.wantsSubsession, false))
        return "i";
    if (asked.wantsReturn)
        return "c";
    return std::exchange(asked.menuAnswer, "");
}

bool serveMenu(KernelRef kernel)
{
    InterruptProtocol& asked = kernel->interrupt;
    asked.wantsInterrupt = false;
    const std::string answer = answerAtMenu(asked);
    if (answer.empty())
        return true;
    asked.isAtMenu = false;
    CloseInterruptDialog(*kernel);
    InvalidateMenus();
    SYPutString(kernel->links.main.get(), answer.c_str());
    SYEndPacket(kernel->links.main.get());
    SYFlush(kernel->links.main.get());
    return CheckKernelLink(kernel);
}

void queueReturn(Kernel& kernel)
{
    if (&kernel.level() == &kernel.root)
        return;
    kernel.output.isInputNameUsed = true;
    auto task = std::make_unique<KernelTask>();
    task->kind = KernelTask::WholeCell{};
    task->content = std::string("Return[]");
    task->isUsersAct = false;
    QueueTask(kernel, std::move(task));
}

}

bool ServeInterrupts(KernelRef kernel)
{
    InterruptProtocol& asked = kernel->interrupt;
    if (asked.isAtMenu)
        return serveMenu(kernel);
    if (kernel->isEvaluating() && asked.wantsAbort)
        return sendMessage(kernel, SYMessageAbort);
    if (kernel->isEvaluating() && (asked.wantsInterrupt || asked.wantsSubsession))
        return sendMessage(kernel, SYMessageInterrupt);
    asked.unheardMessages = 0;
    if (std::exchange(asked.wantsReturn, false))
        queueReturn(*kernel);
    return true;
}

void AbortEvaluation(Kernel& kernel)
{
    // Once: what is evaluated from now on waits until the kernel has stopped.
    ClearQueue(kernel);
    if (kernel.isEvaluating() && !kernel.currentTask()->output.sizeWhenStopped)
        kernel.currentTask()->output.sizeWhenStopped = kernel.currentTask()->output.size;
    if (kernel.debugger.state == "Halted" && !kernel.isEvaluating())
        ContinueDebugger(kernel, "Abort");
    else if (&kernel.level() != &kernel.root && !kernel.isEvaluating())
        sendMessage(kernel, SYMessageAbort); // it may have asked something
    else
        kernel.interrupt.wantsAbort = true;
    RequestIdlePass();
}

void ClearQueue(Kernel& kernel)
{
    std::vector<TaskRef> waiting;
    ForEachTask(kernel.root, [&](KernelTask& task) {
        if (!task.isLevel && !task.isStarted && !task.outlastsAborts && task.queue.empty())
            waiting.emplace_back(task);
    });
    for (TaskRef const task : waiting)
        TakeTask(*task);
    kernel.debugger.tellAgain(); // what was to tell it may have been among these
}
