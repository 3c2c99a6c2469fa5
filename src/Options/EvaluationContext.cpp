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
