// A layout that may take no more than a moment, so that keys are answered meanwhile. Rows leave to the next
// pass what this one did not come to; the boxes around them wait with them.
#pragma once

#include "Boxes/Box.h"
#include "Foundation/Temporarily.h"

#include <chrono>

struct FormatPass;

class LayoutMoment
{
public:
    using Clock = std::chrono::steady_clock;

    explicit LayoutMoment(Clock::duration length = std::chrono::milliseconds(30)) : length(length) {}

    // Whether the pass ends before this child of the row, whose first character in the content is given.
    bool endsBefore(Box const& row, int character, FormatPass const& info);
    bool hasEnded() const { return isOver; }
    // The character at which it has ended. What lies before is known to the next moment.
    int place() const { return reached; }
    void goOnAt(int character) { reached = character; }

    // The layout of a cell has this moment, or, with null, as long as it takes.
    class Scope
    {
    public:
        explicit Scope(LayoutMoment* moment) : present(innermost, moment) {}

    private:
        Temporarily<LayoutMoment*> const present;
    };
    static LayoutMoment* current() { return innermost; }

private:
    static inline LayoutMoment* innermost = nullptr;

    Clock::duration const length;
    Clock::time_point const begin = Clock::now();
    Clock::time_point end; // once it has come to something new
    int reached = 0;
    bool isOver = false;
};

// Whether the pass has ended in the children of this box, which has no extent then and waits for the next
// one.
inline bool IsLeftToNextPass(Box& box)
{
    LayoutMoment const* const moment = LayoutMoment::current();
    if (!moment || !moment->hasEnded())
        return false;
    box.set(BoxMark::NeedsFormat);
    return true;
}
