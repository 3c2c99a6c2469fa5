// What dynamic values and changing options ask of the floors above, which set it at start-up.
#pragma once

#include "Options/OptionValue.h"

// A trigger word stands for a thing that can change: a style, a symbol, an event. Whoever reads the thing for
// an object registers the object on it, and whoever changes it fires it.
class OptionTriggers
{
public:
    virtual ~OptionTriggers() = default;

    virtual void registerContext(EvaluationContext&, int* /*trigger*/) const {}
    virtual void fire(int* /*trigger*/) const {}
    // Gives the value to the target of a Dynamic[target, functions].
    virtual void setThroughDynamic(EvaluationContext&, ExprObject const* /*dynamic*/,
                                   ExprObject const* /*value*/, bool /*isContinuous*/, ChangePhase) const
    {}
};

// Null restores the triggers that do nothing.
void SetOptionTriggers(OptionTriggers const* triggers);
OptionTriggers const& GetOptionTriggers();

inline void SetThroughDynamic(EvaluationContext& context, ExprObject const* dynamic, ExprObject const* value,
                              bool isContinuous, ChangePhase phase)
{
    GetOptionTriggers().setThroughDynamic(context, dynamic, value, isContinuous, phase);
}
