// Formulas as they stand in books, in two dimensions: |x|, limits, derivatives, and integrals that end with
// their dx.
#pragma once

#include "Expressions/ExprObject.h"

#include <cstddef>
#include <span>
#include <vector>

// How many boxes at the start of these are read together: |x|, or lim and d/dx with the product behind them.
std::size_t CountOfNotation(std::span<ExprRef const> boxes);
// What such a list of boxes means.
ExprRef ReadNotation(ExprObject const* boxes);

// Of dy/dx and its kin; null for any other fraction.
ExprRef ReadDerivative(ExprObject const* fraction);

// The d of integrals and derivatives. Without algebra it is refused where it stands.
bool IsDifferential(ExprObject const* box);
// Below an integral dx/x is 1/x dx: the quotient, the sign and the variable. Nothing for any other box.
std::vector<ExprRef> QuotientBeforeDifferential(ExprObject const* box);
