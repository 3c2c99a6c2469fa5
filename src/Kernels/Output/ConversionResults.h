// A cell, or what was selected in it, takes another form that the kernel has worked out.
#pragma once

class ExprObject;
struct KernelTask;

// The cell stays as it is when the kernel has failed, or when it was changed meanwhile.
void ConvertEvaluatedCell(KernelTask& task, ExprObject const* result);
