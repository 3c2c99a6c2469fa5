// The functions of the evaluator, by the heads of their calls, and the private variables that they set.
#pragma once

#include "Expressions/Evaluator.h"

// Which arguments a function gets as written.
enum class HeldArguments
{
    None,
    First,
    All
};

struct EvaluatorRow
{
    EvaluatorFunction function;
    HeldArguments held = HeldArguments::None;
    // Whether the function can be sure to answer a call of which nothing was evaluated yet. Changes nothing;
    // null means always.
    bool (*accepts)(ExprObject const* call, EvaluationData& data) = nullptr;
};

// Null when the head has no function.
EvaluatorRow const* FindEvaluatorFunction(ExprObject const* head);
// Whether a value is a call that one of these has refused: it could have taken a number, and was given a list
// in the end.
bool IsRefusedCall(ExprObject const* value);

// The value of a variable of an enclosing dynamic module, or of a private variable; null for any other
// symbol.
ExprRef VariableValue(ExprObject const* symbol, EvaluationData& data);
