// For the little that leaves the main thread. Locks, counters and the threads themselves are the standard
// library's.
#pragma once

#include <condition_variable>
#include <functional>
#include <mutex>

// Has the main thread call the function, and returns at once. From any thread.
void CallOnMainThread(std::function<void()> function);

// Counts notifications: each wait takes one, also one given before anybody waited.
class NCondition
{
public:
    void notify();
    // False when none came within that many seconds. A negative time has no end.
    bool wait(double seconds);

private:
    std::mutex mutex;
    std::condition_variable changed;
    int notifications = 0;
};
