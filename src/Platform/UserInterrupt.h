// Whether the user wants to stop what the program is busy with. Long operations ask now and then.
#pragma once

#include <chrono>

// Looks for Command-period among the waiting keys, where it stays, a few times a second at most.
bool IsUserInterrupting();
// The same at once, also while the program starts.
bool HasUserInterrupted();
// A kernel asks for it in the user's place.
void RequestUserInterrupt();
// How often the answer was yes: who gets nothing from a long operation knows by it whether that has failed.
int UserInterruptCount();

// What an operation has made, unless the user has stopped it: a part would look like the whole.
template <class Make>
auto WholeOrNothing(Make const& make) -> decltype(make())
{
    const int interrupts = UserInterruptCount();
    auto made = make();
    if (interrupts != UserInterruptCount())
        return {};
    return made;
}

// An operation that is worth a short pause alone: whoever presses a key or the mouse after that goes on
// without it.
class PauseScope
{
public:
    explicit PauseScope(std::chrono::steady_clock::duration pause = std::chrono::milliseconds(500));
    ~PauseScope();
    PauseScope(PauseScope const&) = delete;
    PauseScope& operator=(PauseScope const&) = delete;

    bool hasInterrupted() const { return isInterrupted; }
    bool isUnwanted();

private:
    std::chrono::steady_clock::time_point const end;
    PauseScope* const around;
    bool isInterrupted = false;
};

// An operation that is to take no longer: what passes the limit is interrupted as if the user had asked for
// it.
class TimeLimitScope
{
public:
    explicit TimeLimitScope(std::chrono::duration<double> limit);
    ~TimeLimitScope();
    TimeLimitScope(TimeLimitScope const&) = delete;
    TimeLimitScope& operator=(TimeLimitScope const&) = delete;

    bool hasInterrupted() const { return isInterrupted; }
    // Of this one and those around it.
    bool isPassed();

private:
    std::chrono::steady_clock::time_point const end;
    TimeLimitScope* const around;
    bool isInterrupted = false;
};
