// What a kernel has said, on its way into the notebook: names for the next cells, and text that is collected
// before it becomes a cell.
#pragma once

#include "Foundation/System/MainLoop.h"
#include "Kernels/Output/TaskOutput.h"

#include <chrono>
#include <memory>
#include <optional>
#include <string>

class Kernel;
struct KernelTask;

struct KernelOutput
{
    std::string inputName = {}; // for the next cell that is sent: "In[1]:="
    bool isInputNameUsed = false;
    std::string outputName = {}; // for the next answer: "Out[1]="

    // An answer as text comes in two packets, and either may be missing.
    std::optional<std::string> inputForm = {}, text = {};

    std::u16string printed = {}; // that no cell shows yet
    std::chrono::steady_clock::time_point nextPrinting = {};
    std::unique_ptr<MainLoop::Timer> printingTimer = {};
    TaskOutput unasked = {}; // what comes between evaluations

    bool opensSubsession = false; // at the next prompt
};

// Makes cells of all that was collected.
void FlushPendingOutput(Kernel& kernel);
