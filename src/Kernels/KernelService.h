// All traffic with kernels: tasks are started, packets served, interrupts passed on. It runs in the idle
// pass, and in whoever waits for a kernel.
#pragma once

#include "Kernels/Kernel.h"

#include <functional>

// Something waits on a link. While a dialog of a request stands nobody reads it, and it would wake the
// program again and again: the links rest until the request is done.
void NoteNewsOfKernel();

// An idle task: one turn for each kernel, a few milliseconds long at most.
void ServiceKernels();

// The kernel has answered the task, or never will: what it has brought is written out, what follows an
// evaluation is queued, and the next one can start.
void CompleteTask(KernelRef kernel, TaskRef task);

enum class WaitResult
{
    Done,
    Interrupted, // by the user
    Gone         // the kernel, or the notebook that waits
};
// Serves the kernel until the condition holds. Windows go on showing what changes; input, commands and timers
// wait. Never inside a walk.
WaitResult WaitForKernel(KernelRef kernel, LiveRef<Notebook> const& waiting,
                         std::function<bool()> const& isDone);
// The same for what the user has asked for, with a window that says so and can stop it.
WaitResult WaitVisibly(KernelRef kernel, LiveRef<Notebook> const& waiting,
                       std::function<bool()> const& isDone);
// Whether it has heard what each new kernel is told first, or can't before whoever waits for that goes on.
bool IsStarted(KernelRef kernel);

// Closes the kernel. What waits in its queue goes to a new one of the same name, unless the user has asked or
// wants it dropped (ClearEvaluationQueueOnKernelQuit).
void QuitKernel(KernelRef kernel, bool isAsked);
// Whether something waits that nobody would evaluate then.
bool TakesInputsAlong(Kernel const& kernel);
