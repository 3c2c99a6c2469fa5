// What the ground needs of the desktop's event loop: timers, descriptors that become readable, work handed to
// the main thread. The platform sets the real loop at start-up, tests a plain one.
#pragma once

#include <functional>
#include <memory>

class MainLoop
{
public:
    // Both end with their handle, and call from the loop only. Either may be ended from within its own call.
    class Timer
    {
    public:
        virtual ~Timer() = default;
        // Calls after that many seconds, once or again and again. A running timer starts anew.
        virtual void start(double seconds, bool repeating) = 0;
        virtual void stop() = 0;
    };
    class Watcher
    {
    public:
        virtual ~Watcher() = default;
        virtual void setEnabled(bool enabled) = 0;
    };

    virtual ~MainLoop() = default;

    virtual std::unique_ptr<Timer> makeTimer(std::function<void()> fired) = 0;
    // Calls for as long as data waits on the descriptor, which stays its owner's. Enabled from the start.
    virtual std::unique_ptr<Watcher> watch(int descriptor, std::function<void()> readable) = 0;
    // From any thread: calls on the main thread, in the order of the requests.
    virtual void call(std::function<void()> function) = 0;
    // From any thread: asks for one pass of the idle tasks.
    virtual void requestIdlePass() = 0;
};

// The loop must outlive all that stands on it. Null ends it.
void SetMainLoop(MainLoop* loop);
MainLoop* GetMainLoop();
