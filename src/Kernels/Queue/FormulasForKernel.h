// Inputs that are text may hold formulas. Their language is the kernel's, so it writes each of them as text
// before it gets the input.
#pragma once

#include "Kernels/Kernel.h"

// False when there is nothing to write, or all is written: then the task holds its whole text.
bool AskForFormulas(Kernel& kernel, KernelTask& task);
