// How long a dynamic value may keep the program waiting, and what the user says when it takes longer.
#pragma once

#include "Kernels/Kernel.h"

#include <chrono>

class SlowKernel
{
public:
    // A kernel ends an evaluation itself after so many seconds.
    explicit SlowKernel(double limit) : patience(limit + Grace) { beginAnew(); }

    bool isPatienceOver() const { return std::chrono::steady_clock::now() > end; }
    // Asks whether to wait on, unless the answer has come meanwhile. When not, nothing dynamic updates any
    // more until the user wants it to.
    bool goesOn(KernelRef kernel, SYLink* link);

private:
    static constexpr double Grace = 7;

    void beginAnew()
    {
        using std::chrono::duration_cast, std::chrono::steady_clock;
        end = steady_clock::now() +
              duration_cast<steady_clock::duration>(std::chrono::duration<double>(patience));
    }

    double const patience;
    std::chrono::steady_clock::time_point end;
};

// Whether the user is being asked. No kernel is asked meanwhile: his answer would have to wait for it.
bool IsAskingAboutSlowKernel();

// Many values, none of them slow, keep the program waiting as well. What is waited counts from one idle pass
// to the next; when it gets too long for a single value's limit, the user says whether to go on.
void BeginWaitingForValues();
void CountWaiting(std::chrono::steady_clock::time_point start, double limit);
