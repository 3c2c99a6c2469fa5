// What the evaluator asks of the floors above. They set it at start-up; what is missing is not answered.
#pragma once

#include "Expressions/Evaluator.h"

#include <memory>

// A value that the front end itself supplies, and how it is set. A request is the symbol, or a call of it.
// Null from a getter or setter leaves the request as it is.
struct FrontEndValueHandler
{
    ExprRef (*get)(ExprObject const* request, EvaluationData& data) = nullptr;
    ExprRef (*set)(ExprObject const* request, ExprObject const* value, EvaluationData& data) = nullptr;
    // What is to live while a call gets its arguments and its value.
    std::shared_ptr<void> (*prepare)(ExprObject const* call) = nullptr;
};

class FrontEndServices
{
public:
    virtual ~FrontEndServices() = default;

    // Null for a symbol without one.
    virtual FrontEndValueHandler const* valueHandler(ExprObject const* symbol) const;
    // A command, option or keyword.
    virtual bool isKnownName(char const* name) const;
    // A box type.
    virtual bool isBoxName(char const* name) const;
    // The value of a variable of an enclosing dynamic module; null when there is none, or it has none.
    virtual ExprRef moduleVariable(EvaluationData& data, ExprObject const* symbol) const;
    // Whether an enclosing module owns the target, a variable or a list of them.
    virtual bool isModuleTarget(EvaluationData& data, ExprObject const* target) const;
    // Whether the module that owns the target has taken the value.
    virtual bool setModuleVariable(EvaluationData& data, ExprObject const* target,
                                   ExprObject const* value) const;
    // Whether an expression that changes something may do so here.
    virtual bool mayRun(EvaluationData& data, ExprObject const* expression) const;
    virtual ExprRef evaluateInKernel(EvaluationData& data, ExprObject const* expression) const;
    // The context whose symbols belong to the current cell alone, as a string.
    virtual ExprRef cellContext() const;
    // What new evaluation data get.
    virtual EvaluationData::DependencyCallback dependencyCallback() const;
};

// Null restores the services that answer nothing.
void SetFrontEndServices(FrontEndServices const* services);
FrontEndServices const& GetFrontEndServices();
