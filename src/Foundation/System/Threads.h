// For the little that leaves the main thread. Locks and counters are the standard library's.
#pragma once

#include <functional>
#include <memory>
#include <system_error>
#include <thread>
#include <utility>

// Has the main thread call the function, and returns at once. From any thread.
void CallOnMainThread(std::function<void()> function);

// One of the threads that nobody waits for. While there are any, nothing that they may use is taken down: the
// process then ends at once.
class RunningThread
{
public:
    RunningThread();
    RunningThread(RunningThread&&) noexcept : RunningThread() {}
    ~RunningThread();

    static int count();
};

// The end of a program: what libraries leave to it is taken down, unless a thread may use it still.
[[noreturn]] void EndProcess(int status, bool mayTakeDown = true);

// The work is done at once, before this returns, where the system allows no more threads.
template <class Work>
void StartThread(Work work)
{
    const auto held = std::make_shared<Work>(std::move(work));
    try {
        std::thread([held, running = RunningThread()] { (*held)(); }).detach();
    } catch (std::system_error const&) {
        (*held)();
    }
}
