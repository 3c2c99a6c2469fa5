// Keeps a box as large as it was a moment ago, so that what stands around values that change all the time
// does not jump about.
#pragma once

#include "Foundation/Geometry.h"

#include <array>

class ExtentHistory
{
public:
    // Widens the extent to what was there within so many seconds; Infinity is for ever. True when it may
    // shrink later.
    bool widen(Rect& extent, double delay, double now);

private:
    // A tenth of the time each.
    struct Slot
    {
        double start = 0, last = 0;
        Rect extent = EmptyRect;
    };
    std::array<Slot, 10> slots;
    std::size_t current = 0;
};
