#include "Platform/Sound/DeviceThread.h"

#include "Foundation/Everlasting.h"

#include <QObject>
#include <QThread>

#include <array>
#include <memory>

namespace {

struct RunningThread
{
    RunningThread()
    {
        place.moveToThread(&thread);
        thread.start();
    }
    // Whether it has ended in time: a voice that is being opened cannot be interrupted.
    bool end()
    {
        constexpr unsigned long patience = 500; // milliseconds
        QMetaObject::invokeMethod(
            &place, [this] { thread.quit(); }, Qt::QueuedConnection);
        return thread.wait(patience);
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

void RunOnDeviceThread(DeviceThread thread, std::function<void()> const& function)
{
    QMetaObject::invokeMethod(placeOn(thread), function, Qt::BlockingQueuedConnection);
}

void EndDeviceThreads()
{
    for (std::unique_ptr<RunningThread>& thread : running())
        if (thread && thread->end())
            thread.reset();
}
