#include "Options/EvaluationContext.h"

#include "Options/Dynamic/OptionTriggers.h"

namespace {

const ContextOwner nobody;
ContextOwner const* contextOwner = &nobody;

const OptionTriggers noTriggers;
OptionTriggers const* optionTriggers = &noTriggers;

EvaluationContext* currentContext = nullptr;

}

void SetContextOwner(ContextOwner const* owner)
{
    contextOwner = owner ? owner : &nobody;
}

ContextOwner const& GetContextOwner()
{
    return *contextOwner;
}

void SetOptionTriggers(OptionTriggers const* triggers)
{
    optionTriggers = triggers ? triggers : &noTriggers;
}

OptionTriggers const& GetOptionTriggers()
{
    return *optionTriggers;
}

EvaluationContext::EvaluationContext(SourcePlace where) : where(where)
{}

EvaluationContext::EvaluationContext(MacWindow* window, Notebook* notebook, cellRecord* cell,
                                     SourcePlace where)
    : found{window, notebook, cell}, isPlaceKnown(true), where(where)
{
    if (cell)
        contextOwner->retainCell(cell);
}

EvaluationContext::EvaluationContext(Box* box, NotebookEnvStruct const* environment, SourcePlace where)
    : boxInPlace(box), environment(environment), where(where)
{}

EvaluationContext::~EvaluationContext()
{
    if (found.cell)
        contextOwner->releaseCell(found.cell, where);
}

EvaluationContext::Place const& EvaluationContext::place() const
{
    if (isPlaceKnown)
        return found;
    isPlaceKnown = true;
    NotebookEnvStruct const* const own = environment || !boxInPlace ? environment : CurrentNotebookEnv;
    if (own)
        found = {own->window, own->notebook, own->cell};
    else
        found.notebook = contextOwner->defaultNotebook();
    if (found.cell)
        contextOwner->retainCell(found.cell);
    return found;
}

Kernel* EvaluationContext::kernel() const
{
    if (!isKernelKnown) {
        isKernelKnown = true;
        foundKernel = contextOwner->kernelFor(window(), notebook(), cell(), boxInPlace);
        kernelIdentity = foundKernel ? contextOwner->kernelIdentity(foundKernel) : 0;
    }
    const bool isAlive = foundKernel && contextOwner->kernelIdentity(foundKernel) == kernelIdentity;
    return isAlive ? foundKernel : nullptr;
}

EvaluationContext* CurrentEvaluationContext()
{
    return currentContext;
}

EvaluationContextScope::EvaluationContextScope(EvaluationContext& context) : outer(currentContext)
{
    currentContext = &context;
}

EvaluationContextScope::~EvaluationContextScope()
{
    currentContext = outer;
}
