#include "Platform/EventLoop.h"

#include "Expressions/ExprObject.h"
#include "Foundation/Assertions.h"
#include "Foundation/NoLoopScope.h"
#include "Foundation/System/MainLoop.h"
#include "Platform/MacWindow.h"
#include "Platform/ModalDialogs.h"
#include "Platform/Toolkit/ToolkitLoop.h"

#include <atomic>
#include <QApplication>
#include <QEventLoop>
#include <QScopedValueRollback>
#include <QWidget>
#include <vector>

namespace {

struct IdleTaskState
{
    IdleTask task;
    bool isRunning = false;
};
std::vector<IdleTaskState> idleTasks;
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
    idleTasks.clear();
    for (IdleTask const& task : tasks)
        idleTasks.push_back({task});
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
    for (IdleTaskState& each : idleTasks) {
        if (each.isRunning || (each.task.followsMouse && callerWaits))
            continue;
        const QScopedValueRollback<bool> running(each.isRunning, true);
        each.task.run();
    }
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
    PostTickleEvent(); // for what has waited
}

void QuitModalLoop(MacWindow* window)
{
    for (ModalLoop* const modal : modalLoops)
        if (modal->window == window)
            modal->loop.quit();
}

bool IsModalLoopRunning()
{
    return QApplication::activeModalWidget() != nullptr;
}

bool IsNestedModalLoop()
{
    return ModalScope::isNested();
}

void BringModalDialogForward()
{
    if (QWidget* const dialog = QApplication::activeModalWidget()) {
        dialog->raise();
        dialog->activateWindow();
    }
}
