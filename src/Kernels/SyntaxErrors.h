// What a kernel could not read.
#pragma once

struct KernelTask;
struct cellRecord;

// Says so, and puts the insertion point there, unless the user goes on elsewhere.
void ShowSyntaxError(KernelTask const& task);
// Marks the errors in the cell, or no longer.
void EmphasizeSyntaxErrors(cellRecord& cell, bool hasErrors);
