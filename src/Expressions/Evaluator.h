// The front end's own evaluator: answers option values, the values of controls and button actions as far as
// it can be sure of the answer, and hands the rest to the kernel whole.
#pragma once

#include "Expressions/ExprObject.h"

class EvaluationContext;

// The settings of one evaluation, made fresh for each.
struct EvaluationData
{
    EvaluationContext* context = nullptr;
    bool frontEnd = true; // try here first
    bool kernel = true;   // the kernel may be asked
    // Cleared by every answer that can change later.
    bool constantResult = true;
    // The kernel wraps the expression in N; here NCache[x, v] gives v.
    bool numeric = false;
    bool printToMessages = true;
    // A Dynamic inside the value is evaluated too.
    bool stripDynamic = false;
    bool trusted = false;
    bool isAct = false; // the user sets something: it is evaluated once, in the order of what he does
    int updateMode = 1; // 1 is synchronous
    int level = 7;      // which part of the object asks, 0 to 7
    // Called with the trigger word of each changeable thing that is read; null registers nothing.
    using DependencyCallback = void (*)(EvaluationData& data, int* trigger);
    DependencyCallback dependencyCallback = nullptr;
    void const* event = nullptr; // the event being handled
    ExprObject const* commandData = nullptr;

    EvaluationData() = default;
    // With the dependency callback that FrontEndServices names.
    explicit EvaluationData(EvaluationContext* context);
};

// The value, from here or from the kernel; null for null.
ExprRef EvaluateOptionExpression(ExprObject const* expression, EvaluationData& data);
// The value as far as it goes here.
ExprRef EvaluateInFrontEnd(ExprObject const* expression, EvaluationData& data);
// Whether the last value was given up, $Failed: it led back to itself without an end, or grew too large.
bool WasEvaluationGivenUp();
// Whether EvaluateInFrontEnd would answer all of it. Evaluates nothing.
bool IsAnsweredInFrontEnd(ExprObject const* expression, EvaluationData const& data);

// Whether calls of the head are data: what stands in boxes, cells and functions is their own.
bool IsHeldHead(ExprObject const* head);

// A function gives null when it refuses its arguments: the call then stays as it is. With hold it gets them
// as written and evaluates those it needs.
using EvaluatorFunction = ExprRef (*)(ExprObject const* call, EvaluationData& data);
void RegisterEvaluatorFunction(char const* name, EvaluatorFunction function, bool hold = false);

// Whether a Dynamic[A, …] has no value yet: the value is A itself or a module's unset variable. With pairs, A
// and the value are lists of two, and both elements must be unset.
bool IsUnsetDynamicValue(ExprObject const* given, ExprObject const* value, bool pairs);
