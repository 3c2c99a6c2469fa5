// From a notebook's selection to the tasks of its kernels.
#pragma once

#include "Kernels/Kernel.h"

// What the user asks for by Shift-Return and the menu.
struct EvaluationRequest
{
    bool wholeNotebook = false;
    bool onlyInitialization = false;
    bool inPlace = false; // only what is selected inside a cell, and the answer replaces it
    bool inSubsession = false;
};
void EvaluateSelectedCells(Notebook& notebook, EvaluationRequest const& request);
void RemoveSelectedCellsFromQueues(Notebook& notebook);

// At the end of the level that is open. It starts with the next idle pass.
KernelTask& QueueTask(Kernel& kernel, std::unique_ptr<KernelTask> task, bool isFirst = false);
// A command to the kernel itself, such as a setting. The text is code: nothing foreign is pasted into it.
KernelTask& QueueCommand(Kernel& kernel, ExprRef command, bool isFirst = false);
// Starts the task of the current level that comes next.
void StartTask(Kernel& kernel, KernelTask& task);
