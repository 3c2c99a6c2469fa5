// The loop that everything runs on: idle work, calls from other threads, loops within the loop.
#pragma once

#include <functional>
#include <memory>
#include <span>

class MacWindow;

// One task of the idle pass. It returns at once when it has nothing to do, and posts the idle event again
// when its time slice ends with work left.
struct IdleTask
{
    void (*run)();
    bool followsMouse = false; // kept for later while a caller waits for the pass, or the mouse is tracked
};

// The tasks in the order in which a pass runs them; the start-up code sets them once.
void SetIdleTasks(std::span<const IdleTask> tasks);

// Asks for one idle pass. Any number of calls before the pass cause one; callable from any thread.
void PostTickleEvent();

// Runs the idle tasks once.
void DoIdleTasks(int reserved = 0, int callerWaits = 0);

// Delivers paint events and nothing else.
void ProcessPendingRedraws();

// The application-modal loop of a dialog; it ends when the window is hidden or the loop is quit.
void RunModalLoop(MacWindow* window);
void QuitModalLoop(MacWindow* window);
bool IsNestedModalLoop();

// Calls back on the main loop for as long as data waits on the descriptor, which stays its owner's. One
// whose owner reads later is switched off in the callback and on again when all has been read.
class DescriptorWatcher
{
public:
    DescriptorWatcher(int descriptor, std::function<void()> readable);
    ~DescriptorWatcher();
    DescriptorWatcher(DescriptorWatcher const&) = delete;
    DescriptorWatcher& operator=(DescriptorWatcher const&) = delete;

    void setEnabled(bool enabled);
    bool isEnabled() const;

private:
    struct Notifier;
    std::unique_ptr<Notifier> notifier_;
};
