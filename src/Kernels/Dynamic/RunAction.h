// What buttons, links and event functions of the user do.
#pragma once

#include "Boxes/EvaluationServices.h"
#include "Kernels/KernelTask.h"

void RunAction(EvaluationContext const& context, ExprObject const* call, CodeAuthor author,
               ActionMethod const& method);
