// What boxes, cells, text and files ask of evaluation: the only way to a kernel from this floor and the next.
// Kernels sets it at start-up; without it there are no kernels, nothing is trusted, and nobody takes an
// event.
#pragma once

#include "Expressions/ExprObject.h"
#include "Options/EvaluationContext.h"

#include <functional>
#include <string_view>

class Kernel;
class MacEvent;
class Notebook;
struct MenuCommandRecord;
struct cellRecord;

// Where an action runs, and when.
struct ActionMethod
{
    char const* evaluator = nullptr; // a kernel's, or Automatic; the program itself for None and null
    bool isPreemptive = false;       // at once, also while the kernel is busy
};

class EvaluationServices
{
public:
    virtual ~EvaluationServices() = default;

    // The one that evaluates there; launches none.
    virtual Kernel* kernelForCell(cellRecord const&) const { return nullptr; }

    // Enters a question for what waits for its answer, and answers nothing itself. The context names who
    // asks; a document's code is asked only when the user trusts it.
    virtual void requestValue(EvaluationContext const&, ExprObject const* /*expression*/) const {}
    // Asks what must come at once, and keeps the answers for the next layout. True when any came. Never
    // inside a walk.
    virtual bool awaitValues(cellRecord&) const { return false; }
    // The number of the kernel that evaluates there; 0 while none runs.
    virtual int kernelNumberAt(EvaluationContext const&) const { return 0; }
    // For the kernel with that number, as long as it runs, when it has time. Nobody waits for the answer.
    virtual void evaluateLater(int /*kernel*/, ExprObject const*) const {}
    // Null when there is no kernel, no trust, or no answer in time. Never inside a walk.
    virtual ExprRef evaluateAndWait(EvaluationContext const&, ExprObject const*) const { return nullptr; }
    // Carries out what a button, a filter or an option says: when the walk is over, if there is one.
    virtual void runAction(EvaluationContext const&, ExprObject const*, bool /*isUsersAct*/,
                           ActionMethod const& = {}) const
    {}
    // True when an event function has taken it.
    virtual bool offerEvent(Notebook&, cellRecord*, MacEvent const&) const { return false; }
    virtual bool offerCommand(Notebook&, MenuCommandRecord const&) const { return false; }
    // The user closes its window.
    virtual bool offerClosing(Notebook&) const { return false; }

    virtual bool hasRunningEvaluation(Notebook const&) const { return false; }
    // The notebook closes: what its tasks still bring goes elsewhere.
    virtual void retargetTasks(Notebook&) const {}
    // The cell, or what is selected in it, takes that form when a kernel has worked it out. False without
    // one.
    virtual bool convertCell(cellRecord&, std::string_view /*form*/) const { return false; }
    virtual void dequeueCell(cellRecord&) const {}
    virtual void cellChanged(cellRecord&) const {}
    virtual void notebookOpened(Notebook&) const {}
    // Before it is saved: the values that only kernels know go into the document.
    virtual void keepValues(Notebook&) const {}
};

// Null restores the plain ones.
void SetEvaluationServices(EvaluationServices const* services);
EvaluationServices const& GetEvaluationServices();
