// What happens to the Dynamic[target, functions] behind a control when the control is used.
#pragma once

#include "Options/OptionValue.h"

// Whether the target stays as it is while the control is dragged, until its end function.
bool IsTemporaryDynamicValue(ExprObject const* expression);

// Whether the target may come to another value than the control has given it.
bool HasUpdateFunctions(ExprObject const* expression);

// None does nothing. Automatic gives the value to the target; any other function f is evaluated as
// f[value, target].
void ApplyDynamicUpdateFunction(EvaluationContext& context, ExprObject const* function,
                                ExprObject const* target, ExprObject const* value);

// Runs the functions of the phase: start, drag and end, all three when everything happens at once. Whether
// the control shows the value itself; after functions of its own it shows what they made of the target.
bool SetThroughDynamic(EvaluationContext& context, ExprObject const* dynamic, ExprObject const* value,
                       bool isContinuous, ChangePhase phase);
