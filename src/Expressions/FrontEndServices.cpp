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

ExprRef FrontEndServices::moduleVariable(FullFormEvaluationData&, ExprObject const*) const
{
    return nullptr;
}

bool FrontEndServices::isModuleTarget(FullFormEvaluationData&, ExprObject const*) const
{
    return false;
}

bool FrontEndServices::setModuleVariable(FullFormEvaluationData&, ExprObject const*, ExprObject const*) const
{
    return false;
}

// Without a notebook there is nothing to protect.
bool FrontEndServices::mayRun(FullFormEvaluationData&, ExprObject const*) const
{
    return true;
}

ExprRef FrontEndServices::evaluateInKernel(FullFormEvaluationData&, ExprObject const* expression) const
{
    return expression;
}

ExprRef FrontEndServices::cellContext() const
{
    return MakeStringExpr("Global`");
}

FullFormEvaluationData::DependencyCallback FrontEndServices::dependencyCallback() const
{
    return nullptr;
}

FullFormEvaluationData::FullFormEvaluationData(EvaluationContext* context)
    : context(context), dependencyCallback(GetFrontEndServices().dependencyCallback())
{}
