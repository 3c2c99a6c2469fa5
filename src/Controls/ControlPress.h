// The button is down on a control. Points are in the control's coordinates: its origin is the left end of its
// baseline.
//
// Whoever follows the mouse holds the press and ends it when the control goes. It runs inside a walk: what it
// sets or starts in a kernel is entered there, and shows when the answer comes.
#pragma once

#include "Foundation/Geometry.h"

struct ControlPoint
{
    NPoint point;
    unsigned modifiers = 0;
    int clickCount = 1;
};

class ControlPress
{
public:
    virtual ~ControlPress() = default;

    // Also while the mouse rests, twenty times a second.
    virtual void dragTo(ControlPoint const&) {}
    virtual void release(ControlPoint const&) {}
};
