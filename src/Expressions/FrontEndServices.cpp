#include "Expressions/FrontEndServices.h"

#include "Expressions/MakeExpr.h"

namespace {

const FrontEndServices noServices;
FrontEndServices const* frontEndServices = &noServices;

}

void SetFrontEndServices(FrontEndServices const* services)
{
    frontEndServices = services ? services : &noServices;
}

FrontEndServices const& GetFrontEndServices()
{
    return *frontEndServices;
}

FrontEndValueHandler const* FrontEndServices::valueHandler(ExprObject const*) const
{
    return nullptr;
}

bool FrontEndServices::isKnownName(char const*) const
{
    return false;
}

bool FrontEndServices::isBoxName(char const*) const
{
    return false;
}

ExprRef FrontEndServices::moduleVariable(EvaluationData&, ExprObject const*) const
{
    return nullptr;
}

bool FrontEndServices::isModuleTarget(EvaluationData&, ExprObject const*) const
{
    return false;
}

bool FrontEndServices::setModuleVariable(EvaluationData&, ExprObject const*, ExprObject const*) const
{
    return false;
}

// Without a notebook there is nothing to protect.
bool FrontEndServices::mayRun(EvaluationData&, ExprObject const*) const
{
    return true;
}

ExprRef FrontEndServices::evaluateInKernel(EvaluationData&, ExprObject const* expression) const
{
    return expression;
}

ExprRef FrontEndServices::cellContext() const
{
    return MakeStringExpr("Global`");
}

EvaluationData::DependencyCallback FrontEndServices::dependencyCallback() const
{
    return nullptr;
}

EvaluationData::EvaluationData(EvaluationContext* context)
    : context(context), dependencyCallback(GetFrontEndServices().dependencyCallback())
{}
