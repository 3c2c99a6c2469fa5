// How kernels come and go.
#pragma once

#include "Kernels/Kernel.h"

// Starts the evaluator of that name and queues what a new kernel has to hear. Null, after a message, when it
// can't be started. A command that a notebook has brought along is shown to the user first.
Kernel* LaunchKernel(char const* name, TaskPlace const& asker);
// Those that are to run whenever the program does.
void AutoStartKernels();
