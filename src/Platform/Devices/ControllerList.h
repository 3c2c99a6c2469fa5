// The controllers that are connected, numbered in one sequence: first those of the input system, then the
// haptic arm.
#pragma once

#include "Platform/Devices/Controller.h"

#include <memory>

// Makes and ends the controllers of one kind.
class ControllerList
{
public:
    virtual ~ControllerList() = default;
    virtual int controllerCount() const = 0;
    virtual Controller& controller(int index) const = 0;
};

class ControllerSet
{
public:
    // Looks for devices at the first call.
    static ControllerSet& shared();
    // Lets go of them all; the next call of `shared` looks again.
    static void close();

    void add(std::unique_ptr<ControllerList> list);
    int count() const;
    Controller* controller(int index) const; // null outside

private:
    std::vector<std::unique_ptr<ControllerList>> lists;
};

// Fires when a controller comes or goes.
int* ConnectedControllersTrigger();

// Connects the values and functions by which notebooks and kernels reach controllers.
void InitControllers();
