// Which edges of a box carry its axes.
#pragma once

#include "Graphics3D/Camera.h"

// An edge runs along its axis; on the two others it lies at the least value or the most.
struct AxisEdge
{
    int axis = 0;
    std::array<bool, 3> isAtMost = {};
    // Ticks go from it along this axis, into the box.
    int tickAxis = 1;
    // That way in the picture, of length 1.
    FloatPoint tickWay;

    // In box units, from 0 to 1 along the edge.
    Vector3 at(Camera const& camera, double part) const;
    // What stands in the box does not hide it.
    bool isInFront(Camera const& camera) const;
};

// The silhouette of the box is best, and of that what is longest in the picture.
AxisEdge ChooseAxisEdge(Camera const& camera, int axis);
// Chooses where its ticks go, as it is seen now.
void TurnTicks(Camera const& camera, AxisEdge& edge);
// -1 and 1 for the two other axes, in their order.
AxisEdge FindAxisEdge(Camera const& camera, int axis, double first, double second);
