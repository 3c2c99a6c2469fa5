#include "Foundation/System/Threads.h"

#include "Foundation/Assertions.h"
#include "Foundation/System/MainLoop.h"
#include "Foundation/System/ThreadWork.h"

#include <algorithm>
#include <atomic>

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

std::counting_semaphore<>& ThreadTurn::free()
{
    static std::counting_semaphore<> turns(std::max(int(std::thread::hardware_concurrency()) - 1, 1));
    return turns;
}
