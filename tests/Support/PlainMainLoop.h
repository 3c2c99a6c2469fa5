// A main loop without a desktop, for tests of what runs on one. Nobody waits for its timers: the time until
// the next one is skipped.
#pragma once

#include "Foundation/NoLoopScope.h"
#include "Foundation/System/MainLoop.h"
#include "Support/Patience.h"

#include <algorithm>
#include <chrono>
#include <gtest/gtest.h>
#include <mutex>
#include <poll.h>
#include <vector>

namespace test {

class PlainMainLoop : public MainLoop
{
public:
    PlainMainLoop() { SetMainLoop(this); }
    ~PlainMainLoop() override
    {
        SetMainLoop(previous);
        for (PlainTimer* const timer : timers)
            timer->loop = nullptr;
        for (PlainWatcher* const watcher : watchers)
            watcher->loop = nullptr;
    }

    int idlePassesRequested = 0;

    // Runs until the condition holds; answers false when the test loses its patience.
    template <class Condition>
    bool runUntil(Condition condition)
    {
        const double end = now() + double(Patience.count());
        while (!condition()) {
            if (now() >= end)
                return false;
            runOnce();
        }
        return true;
    }
    // Whatever is due in that time happens, at once.
    void runFor(double seconds)
    {
        const double end = now() + seconds;
        do {
            runOnce();
            double next = end;
            for (PlainTimer const* const timer : timers)
                next = std::min(next, timer->due);
            skipped += std::max(next - now(), 0.0);
        } while (now() < end);
        runOnce();
    }

    std::unique_ptr<Timer> makeTimer(std::function<void()> fired) override
    {
        return std::make_unique<PlainTimer>(*this, std::move(fired));
    }
    std::unique_ptr<Watcher> watch(int descriptor, std::function<void()> readable) override
    {
        return std::make_unique<PlainWatcher>(*this, descriptor, std::move(readable));
    }
    void call(std::function<void()> function) override
    {
        const std::lock_guard lock(mutex);
        calls.push_back(std::move(function));
    }
    void requestIdlePass() override
    {
        call([this] { ++idlePassesRequested; });
    }

private:
    static constexpr double never = 1e300;

    struct PlainTimer : Timer
    {
        PlainTimer(PlainMainLoop& loop, std::function<void()> fired) : loop(&loop), fired(std::move(fired))
        {
            loop.timers.push_back(this);
        }
        ~PlainTimer() override
        {
            if (loop)
                std::erase(loop->timers, this);
        }
        void start(double seconds, bool repeating) override
        {
            due = loop ? loop->now() + seconds : never;
            interval = repeating ? seconds : never;
        }
        void stop() override { due = never; }

        PlainMainLoop* loop; // none when it has ended
        std::function<void()> fired;
        double due = never, interval = never;
    };
    struct PlainWatcher : Watcher
    {
        PlainWatcher(PlainMainLoop& loop, int descriptor, std::function<void()> readable)
            : loop(&loop), descriptor(descriptor), readable(std::move(readable))
        {
            loop.watchers.push_back(this);
        }
        ~PlainWatcher() override
        {
            if (loop)
                std::erase(loop->watchers, this);
        }
        void setEnabled(bool enable) override { enabled = enable; }

        PlainMainLoop* loop; // none when it has ended
        int descriptor;
        std::function<void()> readable;
        bool enabled = true;
    };

    double now() const
    {
        return skipped +
               std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
    }

    // Handlers may end any timer or watcher, so each is looked up again.
    void runOnce()
    {
        EXPECT_FALSE(NoLoopScope::isOpen());
        for (PlainWatcher* watcher : std::vector(watchers)) {
            if (std::find(watchers.begin(), watchers.end(), watcher) == watchers.end() || !watcher->enabled)
                continue;
            pollfd entry{watcher->descriptor, POLLIN, 0};
            if (::poll(&entry, 1, 0) > 0)
                std::function(watcher->readable)();
        }
        for (PlainTimer* timer : std::vector(timers)) {
            if (std::find(timers.begin(), timers.end(), timer) == timers.end() || timer->due > now())
                continue;
            timer->due = timer->interval == never ? never : timer->due + timer->interval;
            std::function(timer->fired)();
        }
        std::vector<std::function<void()>> due;
        {
            const std::lock_guard lock(mutex);
            due.swap(calls);
        }
        for (auto const& function : due)
            function();
        ::poll(nullptr, 0, 1);
    }

    MainLoop* const previous = GetMainLoop();
    double skipped = 0;
    std::vector<PlainTimer*> timers;
    std::vector<PlainWatcher*> watchers;
    std::mutex mutex;
    std::vector<std::function<void()>> calls;
};

}
