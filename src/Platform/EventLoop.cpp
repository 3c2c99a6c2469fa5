#include "Platform/EventLoop.h"

#include "Platform/MainLoop.h"

#include <atomic>
#include <QCoreApplication>
#include <QEvent>
#include <QSocketNotifier>
#include <vector>

namespace {

std::vector<IdleTask> idleTasks;
std::atomic<bool> idlePending = false;
int callbackDepth = 0;
int pollDepth = 0;
bool idleWaits = false;

const QEvent::Type idleEvent = QEvent::Type(QEvent::registerEventType());

// Receives the program's own events on the main thread.
class MainLoopReceiver : public QObject
{
public:
    bool event(QEvent* event) override
    {
        if (event->type() != idleEvent)
            return QObject::event(event);
        // A loop that tracks the mouse runs the idle tasks itself, between its steps.
        if (pollDepth > 0) {
            idleWaits = true;
            return true;
        }
        const CallbackScope scope;
        DoIdleTasks();
        return true;
    }
};

std::unique_ptr<MainLoopReceiver> receiver;

}

void StartMainLoop()
{
    if (receiver)
        return;
    receiver = std::make_unique<MainLoopReceiver>();
    if (idlePending.exchange(false))
        PostTickleEvent();
}

void EndMainLoop()
{
    receiver.reset();
}

QObject* MainLoopObject()
{
    return receiver.get();
}

CallbackScope::CallbackScope()
{
    ++callbackDepth;
}

CallbackScope::~CallbackScope()
{
    if (--callbackDepth > 0 || !idleWaits)
        return;
    idleWaits = false;
    idlePending = false;
    PostTickleEvent();
}

bool CallbackScope::isOutermost() const
{
    return callbackDepth == 1;
}

PollScope::PollScope()
{
    ++pollDepth;
}

PollScope::~PollScope()
{
    --pollDepth;
}

void SetIdleTasks(std::span<const IdleTask> tasks)
{
    idleTasks.assign(tasks.begin(), tasks.end());
}

void PostTickleEvent()
{
    if (idlePending.exchange(true) || !receiver)
        return;
    QCoreApplication::postEvent(receiver.get(), new QEvent(idleEvent));
}

void DoIdleTasks(int, int callerWaits)
{
    idlePending = false;
    idleWaits = false;
    for (std::size_t i = 0; i < idleTasks.size(); ++i)
        if (!(idleTasks[i].followsMouse && callerWaits))
            idleTasks[i].run();
}

struct DescriptorWatcher::Notifier
{
    QSocketNotifier socket;
    std::function<void()> readable;
};

DescriptorWatcher::DescriptorWatcher(int descriptor, std::function<void()> readable)
    : notifier_(new Notifier{QSocketNotifier(descriptor, QSocketNotifier::Read), std::move(readable)})
{
    QObject::connect(&notifier_->socket, &QSocketNotifier::activated, &notifier_->socket,
                     [notifier = notifier_.get()] {
                         const CallbackScope scope;
                         const auto readable = notifier->readable; // the owner may end the watcher
                         readable();
                     });
}

DescriptorWatcher::~DescriptorWatcher() = default;

void DescriptorWatcher::setEnabled(bool enabled)
{
    notifier_->socket.setEnabled(enabled);
}

bool DescriptorWatcher::isEnabled() const
{
    return notifier_->socket.isEnabled();
}
