#include "Boxes/EvaluationServices.h"

#include "Boxes/NoKernels.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"

namespace {

NoKernels const noKernels;
EvaluationServices const* services = &noKernels;

}

void SetEvaluationServices(EvaluationServices const* newServices)
{
    services = newServices ? newServices : &noKernels;
}

EvaluationServices const& GetEvaluationServices()
{
    return *services;
}

bool IsDebuggerEnabled()
{
    CellStyle const* const global = GetGlobalCellStyle();
    return global && GetCellStyleBool(global, StyleOption::DebuggerSettingsDebuggerEnabled);
}
