// How often a view is drawn, measured over a second or more.
#pragma once

#include "Foundation/Ticks.h"

class FrameCounter
{
public:
    void count() { ++frames; }
    bool isSecondOver() const { return TickCount() - start > TicksPerSecond; }
    // Since the last time that somebody asked.
    double takePerSecond()
    {
        const std::uint32_t now = TickCount(), passed = now - start;
        const double rate = passed ? double(frames) * TicksPerSecond / passed : 0;
        frames = 0;
        start = now;
        return rate;
    }

private:
    int frames = 0;
    std::uint32_t start = TickCount();
};
