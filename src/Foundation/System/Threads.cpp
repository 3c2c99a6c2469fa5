#include "Foundation/System/Threads.h"

#include "Foundation/Assertions.h"
#include "Foundation/System/MainLoop.h"
#include "Foundation/System/ThreadWork.h"

#include <algorithm>
#include <atomic>
#include <chrono>

static std::atomic<int> runningThreads = 0;

void CallOnMainThread(std::function<void()> function)
{
    if (MainLoop* const loop = GetMainLoop())
        loop->call(std::move(function));
    else
        PrintAssertionFailure("GetMainLoop()");
}

RunningThread::RunningThread()
{
    ++runningThreads;
}

RunningThread::~RunningThread()
{
    --runningThreads;
}

int RunningThread::count()
{
    return runningThreads;
}

void NCondition::notify()
{
    const std::lock_guard lock(mutex);
    ++notifications;
    changed.notify_one();
}

bool NCondition::wait(double seconds)
{
    std::unique_lock lock(mutex);
    const auto notified = [this] { return notifications > 0; };
    if (seconds < 0)
        changed.wait(lock, notified);
    else if (!changed.wait_for(lock, std::chrono::duration<double>(seconds), notified))
        return false;
    --notifications;
    return true;
}

std::counting_semaphore<>& ThreadTurn::free()
{
    static std::counting_semaphore<> turns(std::max(int(std::thread::hardware_concurrency()) - 1, 1));
    return turns;
}
