#include "Platform/Sound/DeviceThread.h"

#include "Foundation/Everlasting.h"

#include <QDeadlineTimer>
#include <QObject>
#include <QThread>

#include <algorithm>
#include <array>
#include <chrono>
#include <future>
#include <memory>

namespace {

constexpr std::chrono::milliseconds Patience{500};

struct RunningThread
{
    RunningThread()
    {
        place.moveToThread(&thread);
        thread.start();
    }
    // Whether it has ended in time: a device that is being opened cannot be interrupted.
    bool end()
    {
        QMetaObject::invokeMethod(
            &place, [this] { thread.quit(); }, Qt::QueuedConnection);
        return thread.wait(QDeadlineTimer(Patience));
    }

    QThread thread;
    QObject place;
};

// By their device.
std::array<std::unique_ptr<RunningThread>, 2>& running()
{
    static Everlasting<std::array<std::unique_ptr<RunningThread>, 2>> all;
    return *all;
}

QObject* placeOn(DeviceThread device)
{
    std::unique_ptr<RunningThread>& thread = running()[std::size_t(device)];
    if (!thread)
        thread = std::make_unique<RunningThread>();
    return &thread->place;
}

}

void CallOnDeviceThread(DeviceThread thread, std::function<void()> function)
{
    QMetaObject::invokeMethod(placeOn(thread), std::move(function), Qt::QueuedConnection);
}

void RunOnDeviceThread(DeviceThread thread, std::function<void()> function)
{
    const auto done = std::make_shared<std::promise<void>>();
    CallOnDeviceThread(thread, [done, function = std::move(function)] {
        function();
        done->set_value();
    });
    done->get_future().wait_for(Patience);
}

void FinishOnDeviceThread(DeviceThread thread, std::function<void()> const& function)
{
    QMetaObject::invokeMethod(placeOn(thread), function, Qt::BlockingQueuedConnection);
}

bool EndDeviceThreads()
{
    for (std::unique_ptr<RunningThread>& thread : running())
        if (thread && thread->end())
            thread.reset();
    return std::ranges::none_of(running(), [](auto const& thread) { return thread != nullptr; });
}
