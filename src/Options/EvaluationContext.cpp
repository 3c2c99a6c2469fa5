#include "Options/EvaluationContext.h"

#include "Options/Dynamic/OptionTriggers.h"

namespace {

const OptionTriggers noTriggers;
OptionTriggers const* optionTriggers = &noTriggers;

EvaluationContext* currentContext = nullptr;

}

void SetOptionTriggers(OptionTriggers const* triggers)
{
    optionTriggers = triggers ? triggers : &noTriggers;
}

OptionTriggers const& GetOptionTriggers()
{
    return *optionTriggers;
}

EvaluationContext::EvaluationContext(Notebook* notebook, cellRecord* cell)
    : found{notebook, cell}, isPlaceKnown(true)
{}

EvaluationContext::EvaluationContext(Box* box, NotebookEnvStruct const* environment)
    : boxInPlace(box), environment(environment)
{}

EvaluationContext::Place const& EvaluationContext::place() const
{
    if (isPlaceKnown)
        return found;
    isPlaceKnown = true;
    NotebookEnvStruct const* const own = environment || !boxInPlace ? environment : CurrentNotebookEnv;
    if (own)
        found = {own->notebook, own->cell};
    return found;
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
