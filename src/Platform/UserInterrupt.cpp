#include "Platform/UserInterrupt.h"

#include "Foundation/Errors/ErrorRecords.h"
#include "Platform/EventUtilities.h"

#include <algorithm>
#include <chrono>
#include <utility>

namespace {

using Clock = std::chrono::steady_clock;
constexpr std::chrono::milliseconds PollInterval(200);

bool isInterruptPending = false;
Clock::time_point lastPoll;
TimeLimitScope* innermostLimit = nullptr;
PauseScope* innermostPause = nullptr;
int interruptCount = 0;

Clock::time_point endOf(std::chrono::duration<double> limit)
{
    constexpr std::chrono::duration<double> forever = std::chrono::hours(24 * 365);
    return Clock::now() + std::chrono::duration_cast<Clock::duration>(std::min(limit, forever));
}

bool isInterrupting()
{
    if (innermostLimit && innermostLimit->isPassed())
        return true;
    if (std::exchange(isInterruptPending, false)) {
        DiscardQueuedKeys();
        return true;
    }
    if (Clock::now() - lastPoll < PollInterval)
        return false;
    lastPoll = Clock::now();
    return IsStartupComplete() && (IsInterruptPending() || (innermostPause && innermostPause->isUnwanted()));
}

}

bool IsUserInterrupting()
{
    const bool isInterrupted = isInterrupting();
    interruptCount += isInterrupted;
    return isInterrupted;
}

bool HasUserInterrupted()
{
    const bool isInterrupted = IsInterruptPending() || isInterrupting();
    interruptCount += isInterrupted;
    return isInterrupted;
}

int UserInterruptCount()
{
    return interruptCount;
}

void RequestUserInterrupt()
{
    isInterruptPending = true;
}

PauseScope::PauseScope(Clock::duration pause)
    : end(Clock::now() + pause), around(std::exchange(innermostPause, this))
{}

PauseScope::~PauseScope()
{
    innermostPause = around;
}

bool PauseScope::isUnwanted()
{
    const auto goesOn = [](DesktopEvent const& event) {
        return event.kind == EventKind::KeyDown || event.kind == EventKind::MouseDown;
    };
    isInterrupted = isInterrupted || (Clock::now() >= end && FindQueuedEvent(goesOn));
    return isInterrupted;
}

TimeLimitScope::TimeLimitScope(std::chrono::duration<double> limit)
    : end(endOf(limit)), around(std::exchange(innermostLimit, this))
{}

TimeLimitScope::~TimeLimitScope()
{
    innermostLimit = around;
}

bool TimeLimitScope::isPassed()
{
    if (Clock::now() >= end)
        isInterrupted = true;
    return isInterrupted || (around && around->isPassed());
}
