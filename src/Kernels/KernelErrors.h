// What goes wrong on the way to a kernel: said once, and the kernel closed when it can't go on.
#pragma once

#include "Kernels/Kernel.h"

// Looks whether its links still stand. False when the kernel has gone, after a message.
bool CheckKernelLink(KernelRef kernel);
// A kernel that could not be opened; the code is the link library's.
void ReportOpenError(EvaluatorConfig const& config, int error);
