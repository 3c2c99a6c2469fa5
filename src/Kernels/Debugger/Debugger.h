// The program's side of a kernel's debugger: what the user marks, and what the kernel shows of where it is.
#pragma once

#include "Kernels/Debugger/Breakpoints.h"
#include "Kernels/Debugger/ColoredObjects.h"
#include "Kernels/KernelTask.h"

#include <set>

class Box;
class Kernel;
struct DebuggerState;
struct KernelRef;

struct Debugger
{
    Breakpoints breakpoints;
    // What the kernel was told last.
    int sentStamp = 0;
    bool sentAllMessages = false;
    void tellAgain() { sentStamp = sentStamp ? -1 : 0; }
    bool isOn = false, isTracing = false;

    // "Idle", "Running", "Halted" or "Tracing".
    std::string state = "Running";
    int stateTrigger = 0;

    int position = 0;       // the number of the box at which it is halted
    bool isHalting = false; // its subsession comes next
    std::set<int> stackFrames;
    ColoredObjects colors; // that the kernel has asked for

    LiveRef<Notebook> tools, stack, list; // the notebooks that show it
};

// False for what is no state.
bool SetDebuggerState(Kernel& kernel, std::string_view state);
// Of a box, for whoever draws it.
DebuggerState DebuggerStateOf(Kernel const* kernel, int object, CellStyle const* cellStyle);
void ForgetDebuggedBox(int object);

// Gives the structures in the cell the numbers by which the kernel names them; false where nothing is
// debugged.
bool NumberDebuggedBoxes(Cell& cell);
// Single tokens say too little by themselves: null for any other box, else the formula around it.
ExprRef ContentAroundToken(Box const& box);

// What the kernel has to hear before it goes on; null when it knows all.
ExprRef BreakpointNews(Kernel& kernel);
// An evaluation is over: nothing is marked any more.
void ResetDebugger(KernelRef kernel);

// A halt is a subsession; this goes on from it: "Continue", "Step", "StepIn", "StepInBody", "StepOut",
// "Finish".
void ContinueDebugger(Kernel& kernel, std::string_view how);
// It has halted: some breakpoints only show that they were reached.
void PassBreakpoint(Kernel& kernel);
