// Derivatives as quotients of names: dy/dx, and d/dx before a formula.
#pragma once

#include "Expressions/ExprObject.h"

// By the values of its names, too.
bool DependsOn(ExprObject const* letter, ExprObject const* formula);

// The f of f(x) and f'(x).
ExprObject const* FunctionBehind(ExprObject const* call);

// A letter without a value that is derived is an unknown function of all letters around it: dy/dx is y'(x).
ExprRef DerivativeBy(ExprObject const* letter, ExprRef const& order, ExprRef const& function);

// The input with derivatives where y, or what stands behind d/dx, depends on x, as all do in a differential
// equation. Elsewhere, and where dy has a value or they are letters of the input, dy and dx are names like
// others.
ExprRef WithDerivatives(ExprRef const& input);
