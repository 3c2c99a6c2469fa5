// The loop that everything runs on: idle work, and loops within the loop. Timers, descriptors and calls from
// other threads reach it through Foundation/System/MainLoop.h.
#pragma once

#include <span>

class DesktopWindow;

// One task of the idle pass. It returns at once when it has nothing to do, and posts the idle event again
// when its time slice ends with work left.
struct IdleTask
{
    void (*run)();
    bool followsMouse = false; // kept for later while a caller waits for the pass
};

// The tasks in the order in which a pass runs them; the start-up code sets them once.
void SetIdleTasks(std::span<const IdleTask> tasks);

// Asks for one idle pass. Any number of calls before the pass cause one; callable from any thread.
void RequestIdlePass();

// Runs the idle tasks once.
void DoIdleTasks(bool callerWaits = false);

// Delivers paint events and nothing else.
void ProcessPendingRedraws();

// The application-modal loop of a dialog; it ends when the window is hidden or the loop is quit.
void RunModalLoop(DesktopWindow* window);
void QuitModalLoop(DesktopWindow* window);
bool IsNestedModalLoop();
