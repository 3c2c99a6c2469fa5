// How long a dynamic value may keep the program waiting, and what the user says when it takes longer.
#pragma once

#include "Kernels/Kernel.h"

#include <chrono>

class DynamicTimeout
{
public:
    // A kernel ends an evaluation itself after so many seconds.
    explicit DynamicTimeout(double limit) : patience(limit + Grace) {}

    bool isPatienceOver() const;
    // Asks whether to wait on, unless the answer has come meanwhile. When not, nothing dynamic updates any
    // more until the user wants it to.
    bool goesOn(KernelRef kernel, SYLink* link);

private:
    static constexpr double Grace = 7;

    std::chrono::duration<double> const patience;
    std::chrono::steady_clock::time_point const start = std::chrono::steady_clock::now();
};

class ItemDialog;

// For questions that come up while the program waits for a kernel, where other dialogs would get no answer.
// What the user takes does not count as waiting.
void AskWhileWaiting(ItemDialog& dialog);
// No kernel is asked meanwhile: the user's answer would have to wait for it.
bool IsAskingWhileWaiting();

// Many values, none of them slow, keep the program waiting as well. What is waited counts from one idle pass
// to the next; when it gets too long for a single value's limit, the user says whether to go on.
void BeginWaitingForValues();
void CountWaiting(std::chrono::steady_clock::time_point start, double limit);
