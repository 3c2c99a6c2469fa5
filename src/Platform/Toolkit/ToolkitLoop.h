// What the sources of this folder share about the toolkit's loop; nobody else includes it.
#pragma once

#include <functional>

// The main loop stands from start to end of the application.
void StartToolkitLoop();

// Stands around every event handler and callback of the toolkit.
class CallbackScope
{
public:
    CallbackScope();
    ~CallbackScope();
    CallbackScope(CallbackScope const&) = delete;
    CallbackScope& operator=(CallbackScope const&) = delete;

    static bool isOutermost();
};

// Stands around every modal dialog.
class ModalScope
{
public:
    ModalScope();
    ~ModalScope() { --depth_; }
    ModalScope(ModalScope const&) = delete;
    ModalScope& operator=(ModalScope const&) = delete;

    static bool isNested() { return depth_ > 1; }

private:
    static inline int depth_ = 0;
};

// Stands around a look at waiting events, which any walk through a document may take: input is kept in the
// queue, and windows show the pixels that they have. Everything else waits: timers, calls and idle work,
// closing, resizing and activation.
class PollScope
{
public:
    PollScope();
    ~PollScope();
    PollScope(PollScope const&) = delete;
    PollScope& operator=(PollScope const&) = delete;

    static bool isActive();
};

// Calls the function from the main loop, also while somebody polls; from any thread. For input alone.
void CallWithinPolls(std::function<void()> function);
