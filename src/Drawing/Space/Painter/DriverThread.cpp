#include "Drawing/Space/Painter/DriverThread.h"

#include "Foundation/Everlasting.h"
#include "Foundation/System/Threads.h"

#include <condition_variable>
#include <deque>
#include <future>
#include <mutex>
#include <thread>

namespace {

// It waits for calls until the process ends: drivers clean up by themselves at the exit, and must not be used
// afterwards.
class DriverThread
{
public:
    DriverThread()
    {
        std::thread([this] { run(); }).detach();
    }

    void post(std::function<void()> call)
    {
        const std::lock_guard lock(mutex);
        calls.push_back({std::move(call), {}});
        hasCalls.notify_one();
    }

private:
    struct Call
    {
        std::function<void()> call;
        RunningThread running; // until it is done
    };

    void run()
    {
        while (true) {
            std::unique_lock lock(mutex);
            hasCalls.wait(lock, [this] { return !calls.empty(); });
            const Call next = std::move(calls.front());
            calls.pop_front();
            lock.unlock();
            next.call();
        }
    }

    std::mutex mutex;
    std::condition_variable hasCalls;
    std::deque<Call> calls;
};

}

void PostToDriverThread(std::function<void()> call)
{
    static Everlasting<DriverThread> only;
    only->post(std::move(call));
}

void RunOnDriverThread(std::function<void()> const& call)
{
    std::packaged_task<void()> task(call);
    std::future<void> end = task.get_future();
    PostToDriverThread([&task] { task(); });
    end.get();
}
