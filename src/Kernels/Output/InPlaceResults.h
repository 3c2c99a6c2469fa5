// The answer takes the place of what was evaluated inside of a cell.
#pragma once

class ExprObject;
struct KernelTask;

// Nothing happens when the cell was changed meanwhile. The user's own selection stays where it is.
void ReplaceEvaluatedSelection(KernelTask& task, ExprObject const* result);
