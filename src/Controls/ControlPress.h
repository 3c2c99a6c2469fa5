// The button is down on a control. Points are in the control's coordinates: its origin is the left end of its
// baseline.
//
// Whoever follows the mouse holds the press and ends it when the control goes. It runs inside a walk: what it
// sets is entered there, and shows when the answer comes. What needs a loop of its own it leaves behind as a
// task.
#pragma once

#include "Foundation/Geometry.h"

#include <functional>
#include <memory>

class ControlBox;

struct ControlPoint
{
    Point point = {};
    unsigned modifiers = 0;
    int clickCount = 1;
    Point onDesktop = {};   // the same place
    double scale = 1;       // of the window that shows the control
    bool isPassing = false; // no button is down: AutoAction lets the pointer alone operate the control
};

// A menu, a dialog, an action: done when the walk is over, if the control is still there.
class ControlTask
{
public:
    virtual ~ControlTask() = default;

    // The cell is the current environment. Loops may run, and the control may go.
    virtual void run(ControlBox& control) = 0;
    // In a walk again.
    virtual void finish(ControlBox&) {}
};

class ControlPress
{
public:
    virtual ~ControlPress() = default;

    // Also while the mouse rests, twenty times a second.
    virtual void dragTo(ControlPoint const&) {}
    virtual void release(ControlPoint const&) {}

    // To be asked for after each call, and once at the start.
    std::unique_ptr<ControlTask> takeTask() { return std::move(task); }

protected:
    std::unique_ptr<ControlTask> task;
};

// For a control that is pressed as long as the pointer is on it, and does something when it is released
// there.
class ClickPress : public ControlPress
{
public:
    ClickPress(ControlBox& control, ControlPoint const& at);

    void dragTo(ControlPoint const& at) override;
    void release(ControlPoint const& at) override;

protected:
    virtual void click(ControlPoint const& at) = 0;
    bool isOn(ControlPoint const& at) const;

    ControlBox& control;
    int const clickCount;
};
