// What a kernel has said, on its way into the notebook: names for the next cells, and text that is collected
// before it becomes a cell.
#pragma once

#include "Cells/CellRecord.h"

#include <string>

class Kernel;
struct KernelTask;

struct KernelOutput
{
    std::string inputName = {}; // for the next cell that is sent: "In[1]:="
    bool isInputNameUsed = false;
    std::string outputName = {}; // for the next answer: "Out[1]="
    std::u16string printed = {}; // that no cell shows yet
};

// Below the task's cell and what it has brought already; the first one replaces what an earlier evaluation
// has left there.
void InsertOutputCell(Kernel& kernel, KernelTask& task, ExprRef const& cell);
// Makes cells of all that was collected, such as printed text that waited for more.
void FlushPendingOutput(Kernel& kernel);
// Gives the cell that is evaluated the name of the input, "In[1]:=", once.
void LabelInputCell(Kernel& kernel, KernelTask const& task);
