// What goes wrong on the way to a kernel: said once, and the kernel closed when it can't go on.
#pragma once

#include "Kernels/Kernel.h"

// Looks whether its links still stand. False when the kernel has gone, after a message.
bool CheckKernelLink(KernelRef kernel);
// A packet there could not be read, and is skipped. Another link than the main one is closed when it is
// broken. False when the kernel has gone.
bool SkipUnreadablePacket(KernelRef kernel, SYLink* link);
// That the kernel keeps everybody waiting, and with what.
void ReportSlowStart(Kernel const& kernel);
// Once for each change, to who evaluates something.
void ReportChangedProgram(Kernel& kernel);
// That there is no kernel of that name, and where to choose another one.
void ReportNotConfigured(char const* name);
// A kernel that could not be opened; the code is the link library's.
void ReportOpenError(EvaluatorConfig const& config, int error);
