// The context of a cell's own symbols: the option CellContext says with whom the cell shares it. Kernels read
// it wherever the symbol $CellContext is written.
#pragma once

#include "Kernels/KernelTask.h"

#include <string>

class Kernel;

// "Global`", "Notebook$$12`", "Cell$$34`".
std::string CellContextName(LivePlace const& place);

// While this lives, the link writes the place's context for $CellContext.
class CellContextScope
{
public:
    CellContextScope(SYLink* link, LivePlace const& place);
    ~CellContextScope();
    CellContextScope(CellContextScope const&) = delete;
    CellContextScope& operator=(CellContextScope const&) = delete;

private:
    SYLink* const link;
};

// What tells the kernel to go over to the context; null when it works in there already. The kernel counts as
// told.
ExprRef SwitchCellContext(Kernel& kernel, std::string const& context);
