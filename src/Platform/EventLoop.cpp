#include "Platform/EventLoop.h"

#include "Expressions/ExprObject.h"
#include "Foundation/Assertions.h"
#include "Foundation/NoLoopScope.h"
#include "Foundation/System/MainLoop.h"
#include "Platform/MacWindow.h"
#include "Platform/Toolkit/ToolkitLoop.h"

#include <atomic>
#include <QEventLoop>
#include <vector>

namespace {

std::vector<IdleTask> idleTasks;
std::atomic<bool> idlePending = false;

struct ModalLoop
{
    explicit ModalLoop(MacWindow* window) : window(window) {}

    MacWindow* const window;
    QEventLoop loop;
};
std::vector<ModalLoop*> modalLoops;

void runIdlePass()
{
    DoIdleTasks();
    if (CallbackScope::isOutermost())
        DrainExprAutoreleasePool();
}

}

void SetIdleTasks(std::span<const IdleTask> tasks)
{
    idleTasks.assign(tasks.begin(), tasks.end());
}

void PostTickleEvent()
{
    MainLoop* const loop = GetMainLoop();
    if (loop && !idlePending.exchange(true))
        loop->call(runIdlePass);
}

void DoIdleTasks(bool callerWaits)
{
    idlePending = false;
    if (!FEAssert(!NoLoopScope::isOpen()))
        return;
    for (std::size_t i = 0; i < idleTasks.size(); ++i)
        if (!(idleTasks[i].followsMouse && callerWaits))
            idleTasks[i].run();
}

void ProcessPendingRedraws()
{
    for (MacWindow* window = GetFirstWindowInList(); window; window = GetWindowAfter(window))
        if (window->isVisible())
            window->drawNow();
}

void RunModalLoop(MacWindow* window)
{
    if (!window || !FEAssert(!NoLoopScope::isOpen()))
        return;
    const FERef<MacWindow> keepAlive(window);
    ModalLoop modal(window);
    modalLoops.push_back(&modal);
    const WindowModality modality = window->modality();
    window->setModality(WindowModality::Application);
    window->setVisible(true);
    {
        const ModalScope scope;
        modal.loop.exec();
    }
    std::erase(modalLoops, &modal);
    window->setModality(modality);
}

void QuitModalLoop(MacWindow* window)
{
    for (ModalLoop* const modal : modalLoops)
        if (modal->window == window)
            modal->loop.quit();
}

bool IsNestedModalLoop()
{
    return ModalScope::isNested();
}
