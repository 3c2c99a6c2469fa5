// With Option held, what is dragged follows the pointer more slowly, and with Shift and Control more slowly
// still. It goes on moving while the pointer is held beyond an edge.
#pragma once

#include "Foundation/Geometry.h"

class FineDragging
{
public:
    // 1 without Option.
    static int slownessOf(unsigned modifiers);
    // How many places a way of that length has for a thumb.
    static int positionsOn(FixCoord length, int slowness);

    // For each movement, in turn: the value that the pointer stands for, the present one, how far beyond the
    // edge the pointer is in sixteenths of a point, and the length of the range.
    double follow(double pointed, double present, int slowness, double beyond, double length);

private:
    int slowness = 1;
    double anchor = 0, pointedAtAnchor = 0, drift = 0, time = 0;
};
