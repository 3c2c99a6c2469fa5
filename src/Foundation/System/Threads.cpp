#include "Foundation/System/Threads.h"

#include "Foundation/Assertions.h"
#include "Foundation/System/MainLoop.h"
#include "Foundation/System/ThreadWork.h"

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <unistd.h>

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

void EndProcess(int status, bool mayTakeDown)
{
    // Not the streams of libraries, which a thread that reads may hold for ever.
    std::fflush(stdout);
    std::fflush(stderr);
    if (!mayTakeDown || runningThreads > 0)
        _exit(status);
    std::exit(status);
}

std::counting_semaphore<>& ThreadTurn::free()
{
    static std::counting_semaphore<> turns(std::max(int(std::thread::hardware_concurrency()) - 1, 1));
    return turns;
}
