// Timers on the main loop. They run from construction to destruction, also in loops within the loop.
#pragma once

#include "Foundation/System/MainLoop.h"

class CallbackTimer
{
public:
    using Callback = std::function<void(CallbackTimer&)>;

    // Intervals are seconds. One that does not repeat fires once. The callback may delete the timer.
    CallbackTimer(double interval, bool repeating, Callback callback);
    CallbackTimer(CallbackTimer const&) = delete;
    CallbackTimer& operator=(CallbackTimer const&) = delete;

private:
    Callback const callback;
    std::unique_ptr<MainLoop::Timer> timer;
};
