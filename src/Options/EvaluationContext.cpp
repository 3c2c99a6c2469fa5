#include "Options/EvaluationContext.h"

#include "Options/Dynamic/OptionTriggers.h"

namespace {

const OptionTriggers noTriggers;
OptionTriggers const* optionTriggers = &noTriggers;

}

void SetOptionTriggers(OptionTriggers const* triggers)
{
    optionTriggers = triggers ? triggers : &noTriggers;
}

OptionTriggers const& GetOptionTriggers()
{
    return *optionTriggers;
}
