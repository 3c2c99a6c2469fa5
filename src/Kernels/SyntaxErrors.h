// What a kernel could not read.
#pragma once

struct KernelTask;

// Says so, and puts the insertion point there, unless the user goes on elsewhere.
void ShowSyntaxError(KernelTask const& task);
// Marks the errors in its cell that the kernel has found, and none before it has looked.
void MarkSyntaxErrors(KernelTask const& task);
