#include "Platform/Sound/DeviceThread.h"

#include "Foundation/Everlasting.h"

#include <QObject>
#include <QThread>

#include <memory>

namespace {

struct DeviceThread
{
    DeviceThread()
    {
        place.moveToThread(&thread);
        thread.setObjectName(QStringLiteral("sound"));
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

std::unique_ptr<DeviceThread>& running()
{
    static Everlasting<std::unique_ptr<DeviceThread>> only;
    return *only;
}

QObject* place()
{
    if (!running())
        running() = std::make_unique<DeviceThread>();
    return &running()->place;
}

}

void CallOnDeviceThread(std::function<void()> function)
{
    QMetaObject::invokeMethod(place(), std::move(function), Qt::QueuedConnection);
}

void RunOnDeviceThread(std::function<void()> const& function)
{
    QMetaObject::invokeMethod(place(), function, Qt::BlockingQueuedConnection);
}

void EndDeviceThread()
{
    if (std::unique_ptr<DeviceThread>& thread = running(); thread && thread->end())
        thread.reset();
}
