// From a notebook's selection to the tasks of its kernels.
#pragma once

#include "Editing/Actions/Templates.h"
#include "Kernels/Kernel.h"

#include <functional>
#include <string_view>

// What the user asks for by Shift-Return and the menu.
struct EvaluationRequest
{
    bool wholeNotebook = false;
    bool onlyInitialization = false; // cells
    bool inPlace = false;            // only what is selected inside a cell, and the answer replaces it
    bool inSubsession = false;
    bool movesSelection = true;                                   // to where the next input goes
    SelectionAfterInsert placement = SelectionAfterInsert::After; // of the selection, by an answer in place
};
// `next` follows once they are queued. Where they hold code that the user doesn't see he has to agree first.
void EvaluateSelectedCells(
    Notebook& notebook, EvaluationRequest const& request, std::function<void()> const& next = [] {});
// The cell, or what is selected in it, into another form. False when there is no kernel for it.
bool QueueConversion(Cell& cell, std::string_view form);
void RemoveSelectedCellsFromQueues(Notebook& notebook);
// But for what runs already, which a message may tell.
void RemoveFromQueues(Cell& cell, bool tellsWhatRuns = true);

// At the end of the level that is open. It starts with the next idle pass.
KernelTask& QueueTask(Kernel& kernel, std::unique_ptr<KernelTask> task, bool isFirst = false);
// A command to the kernel itself, such as a setting.
KernelTask& QueueCommand(Kernel& kernel, ExprRef command, bool isFirst = false);
// Sends the task, or first what the kernel has to hear before it.
void StartTask(KernelRef kernel, TaskRef task);
