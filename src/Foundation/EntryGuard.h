// Tells a function whether it runs inside itself, also after an exception has ended an earlier run:
//
//     static bool isRunning = false;
//     const EntryGuard entry(isRunning);
//     if (!entry)
//         return;
#pragma once

#include <utility>

class EntryGuard
{
public:
    explicit EntryGuard(bool& isRunning) : isRunning(isRunning), isFirst(!std::exchange(isRunning, true)) {}
    ~EntryGuard()
    {
        if (isFirst)
            isRunning = false;
    }
    EntryGuard(EntryGuard const&) = delete;
    EntryGuard& operator=(EntryGuard const&) = delete;

    explicit operator bool() const { return isFirst; }

private:
    bool& isRunning;
    const bool isFirst;
};
