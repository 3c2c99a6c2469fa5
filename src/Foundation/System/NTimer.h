// Timers on the main loop. They run from construction to destruction, also in loops within the loop.
#pragma once

#include "Foundation/FEObject.h"
#include "Foundation/System/MainLoop.h"

class NTimer : public FEObject
{
public:
    // Intervals are seconds. One that does not repeat fires once.
    NTimer(double interval, bool repeating);
    ~NTimer() override;
    NTimer(NTimer const&) = delete;
    NTimer& operator=(NTimer const&) = delete;

    virtual void fire() = 0;

    double getInterval() const { return interval; }
    bool isRepeating() const { return repeating; }
    bool isSuspended() const { return suspended; }
    // Resuming starts a new interval.
    void setSuspended(bool suspend);

    // Around modal dialogs of the system. One that fired its only time stays silent.
    static void setAllSuspended(bool suspend);

private:
    void fireNow();

    std::unique_ptr<MainLoop::Timer> timer;
    double interval;
    bool repeating;
    bool suspended = false;
    bool isDone = false;
};

class NCallbackTimer : public NTimer
{
public:
    using Callback = std::function<void(NCallbackTimer&)>;

    NCallbackTimer(double interval, bool repeating, Callback callback)
        : NTimer(interval, repeating), callback(std::move(callback))
    {}

    void fire() override;
    void setCallback(Callback newCallback) { callback = std::move(newCallback); }

private:
    Callback callback;
};
