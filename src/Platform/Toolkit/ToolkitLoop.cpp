#include "Platform/Toolkit/ToolkitLoop.h"

#include "Foundation/Everlasting.h"
#include "Foundation/System/MainLoop.h"
#include "Platform/EventLoop.h"
#include "Platform/Toolkit/InputQueue.h"
#include "Platform/WriterFirst.h"

#include <deque>
#include <memory>
#include <mutex>
#include <QCoreApplication>
#include <QSocketNotifier>
#include <QTimer>
#include <utility>

namespace {

int callbackDepth = 0;
int pollDepth = 0;

// The owner may end a timer or watcher from within its own call, so the function is copied first.
void callBack(std::function<void()> function)
{
    const CallbackScope scope;
    function();
}

class ToolkitTimer final : public MainLoop::Timer
{
public:
    explicit ToolkitTimer(std::function<void()> fired) : fired_(std::move(fired))
    {
        QObject::connect(&timer_, &QTimer::timeout, &timer_, [this] { timeOut(); });
    }

    void start(double seconds, bool repeating) override
    {
        constexpr double Precise = 0.02, MostSeconds = 86400 * 20;
        timer_.setTimerType(seconds < Precise ? Qt::PreciseTimer : Qt::CoarseTimer);
        timer_.setSingleShot(!repeating);
        timer_.start(int(qBound(0.0, seconds, MostSeconds) * 1000));
    }
    void stop() override { timer_.stop(); }

private:
    void timeOut()
    {
        if (!PollScope::isActive())
            callBack(fired_);
        else if (timer_.isSingleShot())
            timer_.start(RetryMilliseconds);
    }

    static constexpr int RetryMilliseconds = 20;

    QTimer timer_;
    const std::function<void()> fired_;
};

class ToolkitWatcher final : public MainLoop::Watcher
{
public:
    ToolkitWatcher(int descriptor, std::function<void()> readable)
        : notifier_(descriptor, QSocketNotifier::Read), readable_(std::move(readable))
    {
        QObject::connect(&notifier_, &QSocketNotifier::activated, &notifier_,
                         [this] { callBack(readable_); });
    }
    void setEnabled(bool enabled) override { notifier_.setEnabled(enabled); }

private:
    QSocketNotifier notifier_;
    const std::function<void()> readable_;
};

class ToolkitMainLoop final : public MainLoop
{
public:
    std::unique_ptr<Timer> makeTimer(std::function<void()> fired) override
    {
        return std::make_unique<ToolkitTimer>(std::move(fired));
    }
    std::unique_ptr<Watcher> watch(int descriptor, std::function<void()> readable) override
    {
        return std::make_unique<ToolkitWatcher>(descriptor, std::move(readable));
    }
    void call(std::function<void()> function) override
    {
        {
            const std::lock_guard lock(mutex_);
            calls_.push_back(std::move(function));
        }
        postTurn();
    }
    void callWithinPolls(std::function<void()> function)
    {
        QMetaObject::invokeMethod(
            &receiver_, [function = std::move(function)] { callBack(function); }, Qt::QueuedConnection);
    }
    void endPoll()
    {
        for (int missed = std::exchange(missedTurns_, 0); missed > 0; --missed)
            postTurn();
    }
    void requestIdlePass() override { RequestIdlePass(); }

private:
    // One for each call, which then has the first that waits: so they keep their order.
    void postTurn()
    {
        QMetaObject::invokeMethod(
            &receiver_, [this] { takeTurn(); }, Qt::QueuedConnection);
    }
    void takeTurn()
    {
        if (PollScope::isActive()) {
            ++missedTurns_;
            return;
        }
        std::function<void()> next;
        {
            const std::lock_guard lock(mutex_);
            next = std::move(calls_.front());
            calls_.pop_front();
        }
        callBack(std::move(next));
    }

    QObject receiver_;
    std::mutex mutex_;
    std::deque<std::function<void()>> calls_;
    int missedTurns_ = 0;
};

// Calls that wait when the program ends hold objects that need others, which may have gone by then.
Everlasting<std::unique_ptr<ToolkitMainLoop>> keptToolkitLoop;
std::unique_ptr<ToolkitMainLoop>& toolkitLoop = *keptToolkitLoop;

}

void StartToolkitLoop()
{
    toolkitLoop = std::make_unique<ToolkitMainLoop>();
    SetMainLoop(toolkitLoop.get());
}

ModalScope::ModalScope()
{
    ++depth_;
    if (WriterFirst::isDue())
        InputQueue::shared().leaveKeysToWriter();
}

CallbackScope::CallbackScope()
{
    ++callbackDepth;
}

CallbackScope::~CallbackScope()
{
    --callbackDepth;
}

bool CallbackScope::isOutermost()
{
    return callbackDepth <= 1;
}

PollScope::PollScope()
{
    ++pollDepth;
}

PollScope::~PollScope()
{
    if (--pollDepth == 0 && toolkitLoop)
        toolkitLoop->endPoll();
}

bool PollScope::isActive()
{
    return pollDepth > 0;
}

void CallWithinPolls(std::function<void()> function)
{
    if (toolkitLoop)
        toolkitLoop->callWithinPolls(std::move(function));
}
