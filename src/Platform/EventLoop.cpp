#include "Platform/EventLoop.h"

#include "Expressions/ExprObject.h"
#include "Foundation/Assertions.h"
#include "Foundation/NoLoopScope.h"
#include "Foundation/System/MainLoop.h"
#include "Platform/DesktopWindow.h"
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
    explicit ModalLoop(DesktopWindow* window) : window(window) {}

    DesktopWindow* const window;
    QEventLoop loop;
};
std::vector<ModalLoop*> modalLoops;

void runIdlePass()
{
    DoIdleTasks();
    if (CallbackScope::isOutermost())
        ReleaseWaitingExprs();
}

}

void SetIdleTasks(std::span<const IdleTask> tasks)
{
    idleTasks.clear();
    for (IdleTask const& task : tasks)
        idleTasks.push_back({task});
}

void RequestIdlePass()
{
    MainLoop* const loop = GetMainLoop();
    if (loop && !idlePending.exchange(true))
        loop->call(runIdlePass);
}

void DoIdleTasks(bool callerWaits)
{
    idlePending = false;
    if (!CheckThat(!NoLoopScope::isOpen()))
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
    for (DesktopWindow* window = GetFirstWindowInList(); window; window = GetWindowAfter(window))
        if (window->isVisible())
            window->drawNow();
}

void RunModalLoop(DesktopWindow* window)
{
    if (!window || !CheckThat(!NoLoopScope::isOpen()))
        return;
    const CountedRef<DesktopWindow> keepAlive(window);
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
    RequestIdlePass(); // for what has waited
}

void QuitModalLoop(DesktopWindow* window)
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
