// What boxes, contents, cells, notebooks and files ask of evaluation: the only way to a kernel from these
// floors. Kernels sets it at start-up; without it there are no kernels, nothing is trusted, and nobody takes
// an event (Boxes/NoKernels.h).
#pragma once

#include "Expressions/ExprObject.h"
#include "Options/EvaluationContext.h"

#include <string_view>

class Kernel;
class DesktopEvent;
class Notebook;
struct FunctionInfo;
struct CommandRecord;
struct Cell;

// Where an action runs, and when.
struct ActionMethod
{
    char const* evaluator = nullptr; // a kernel's, or Automatic; the program itself for None and null
    bool isPreemptive = false;       // at once, also while the kernel is busy
};

// When an automatic update takes place. Without a time it is as soon as possible.
struct AutoUpdateTime
{
    double seconds = 0;    // since 1900
    bool coalesces = true; // an earlier one replaces a later one
};

// What the debugger says of a box that the kernel can name.
struct DebuggerState
{
    bool isBreakpoint = false, isOnStack = false, isEvaluatorPosition = false;
    CellStyle* highlight = nullptr;
};
// By the user; a cell may not allow it.
bool IsDebuggerEnabled();

// Who wrote the code that is to run, not who clicked: what stands in a document acts only where the user
// trusts it.
enum class CodeAuthor
{
    Program, // or the user, in his settings
    Document
};

class EvaluationServices
{
public:
    virtual ~EvaluationServices() = default;

    // The one that evaluates there; launches none.
    virtual Kernel* kernelForCell(Cell const&) const = 0;
    // The number of the kernel that evaluates there; 0 while none runs.
    virtual int kernelNumberAt(EvaluationContext const&) const = 0;

    // What kernels have told of names. Null for one that they do not know; it is shadowed when more than one
    // context has it.
    virtual FunctionInfo const* functionInfo(EvaluationContext const&, std::string_view name,
                                             bool* isShadowed = nullptr) const = 0;
    virtual bool hasSymbols(EvaluationContext const&) const = 0;

    // Enters a question for what waits for its answer, and answers nothing itself. The context names who
    // asks; a document's code is asked only when the user trusts it.
    virtual void requestValue(EvaluationContext const&, ExprObject const* expression) const = 0;
    // Asks what must come at once, and keeps the answers for the next layout. True when any came. Never
    // inside a walk.
    virtual bool awaitValues(Cell&) const = 0;
    // For the kernel with that number, as long as it runs, when it has time. Nobody waits for the answer.
    virtual void evaluateLater(int kernel, ExprObject const*) const = 0;
    // Null when there is no kernel, no trust, or no answer in time. Never inside a walk.
    virtual ExprRef evaluateAndWait(EvaluationContext const&, ExprObject const*, CodeAuthor) const = 0;
    // Carries out what a button, a filter or an option says: when the walk is over, if there is one.
    virtual void runAction(EvaluationContext const&, ExprObject const*, CodeAuthor,
                           ActionMethod const& = {}) const = 0;
    virtual bool isTrusted(Notebook const&) const = 0;
    // The user has clicked on a document's code. Acts at once where it is trusted; else he sees it first, and
    // is asked.
    virtual void whenTrusted(EvaluationContext const&, ExprObject const* code,
                             std::function<void()> act) const = 0;
    // The cell, or what is selected in it, takes that form when a kernel has worked it out. False without
    // one.
    virtual bool convertCell(Cell&, std::string_view form) const = 0;
    // The same, and it has it when this returns. Never inside a walk.
    virtual bool awaitConversion(Cell&, std::string_view form) const = 0;

    // True when an event function has taken it.
    virtual bool offerEvent(Notebook&, Cell*, DesktopEvent const&) const = 0;
    virtual bool offerCommand(Notebook&, CommandRecord const&) const = 0;
    // The user closes its window.
    virtual bool offerClosing(Notebook&) const = 0;

    // The numbers by which kernels, updates and the debugger name boxes; one that has a number has
    // BoxMark::HasObjectNumber. 0 without a notebook.
    virtual int objectNumber(Place const& ofBox) const = 0;
    // What the kernel calls by that reference; null for none, and for one out of reach of the current
    // notebook.
    virtual Box* referredBox(ExprObject const* reference) const = 0;
    // A box with a number is going.
    virtual void forgetBox(Box&) const = 0;
    // What the context names is shown anew then.
    virtual void addUpdateRequest(EvaluationContext const&, AutoUpdateTime const&) const = 0;
    virtual DebuggerState debuggerState(Place const& ofBox) const = 0;

    // Made only to be looked at: code that acts when a box comes or goes is the original's.
    virtual bool isCopy(Notebook const*) const = 0;
    virtual bool hasRunningEvaluation(Notebook const&) const = 0;
    virtual void dequeueCell(Cell&) const = 0;
    virtual void cellChanged(Cell&) const = 0;
    virtual void notebookOpened(Notebook&) const = 0;
    // Before it is saved: the values that only kernels know go into the document.
    virtual void keepValues(Notebook&) const = 0;
    // It goes, and with it what kernels call its parts.
    virtual void notebookClosed(Notebook const&) const = 0;
};

// Null restores those that know no kernel.
void SetEvaluationServices(EvaluationServices const* services);
EvaluationServices const& GetEvaluationServices();
