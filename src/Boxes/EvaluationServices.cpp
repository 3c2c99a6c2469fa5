#include "Boxes/EvaluationServices.h"

namespace {

EvaluationServices const plainServices;
EvaluationServices const* services = &plainServices;

}

void SetEvaluationServices(EvaluationServices const* newServices)
{
    services = newServices ? newServices : &plainServices;
}

EvaluationServices const& GetEvaluationServices()
{
    return *services;
}
