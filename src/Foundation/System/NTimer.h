// Timers on the main loop. They run from construction to destruction, also in loops within the loop.
#pragma once

#include "Foundation/System/MainLoop.h"

class NCallbackTimer
{
public:
    using Callback = std::function<void(NCallbackTimer&)>;

    // Intervals are seconds. One that does not repeat fires once. The callback may delete the timer.
    NCallbackTimer(double interval, bool repeating, Callback callback);
    NCallbackTimer(NCallbackTimer const&) = delete;
    NCallbackTimer& operator=(NCallbackTimer const&) = delete;

private:
    Callback const callback;
    std::unique_ptr<MainLoop::Timer> timer;
};
