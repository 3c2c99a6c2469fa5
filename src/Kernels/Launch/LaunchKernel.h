#pragma once

#include "Kernels/KernelTask.h"

class Kernel;

// Starts the evaluator of that name and queues what a new kernel has to hear. Null, after a message, when it
// can't be started.
Kernel* LaunchKernel(char const* name, TaskPlace const& asker);
