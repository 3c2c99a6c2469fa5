// Whether the algebra understands an expression, and its value with all that is exact in it worked out.
#pragma once

#include "Expressions/ExprObject.h"

// A sum, product or power.
bool IsCalculation(ExprObject const* call);
// Whether all of it is mathematics, so that the algebra understands it.
bool IsFormula(ExprObject const* value);
// Whether the algebra has yet to work out matrices in it, as in A^2.{1, 0}: it does so also where decimals
// are wanted, and later.
bool AwaitsMatrices(ExprObject const* value);
// Whether it holds a function that looks at the parts of complex numbers.
bool LooksAtParts(ExprObject const* formula);
// The value with all that is exact in it worked out; the value itself where nothing is.
ExprRef WithExactValues(ExprObject const* value);
// The same for whole parts and remainders alone. They hang on the last digit, which decimals lose:
// ceiling(10 (1/10 + 1/5)) is 3.
ExprRef WithWholePartsWorkedOut(ExprRef const& value);
// The same for what a name will stand for. The algebra takes letters for real numbers, to which |z|² is z²:
// such formulas stay, so that they hold for complex numbers, too.
ExprRef WithValuesForAllNumbers(ExprObject const* value);
// As WithExactValues outside of inputs, whose numbers are decimal. A formula stays where the algebra has no
// answer, or is at work for somebody else.
ExprRef WithFormulasWorkedOut(ExprRef const& value);
// The value in decimal numbers, also of what the algebra works out first: of x /. solve(x^2 = 2, x), and of
// (A^k.{1, 1})[[1]], where only the product of matrices has parts.
ExprRef ValueToDraw(ExprObject const* written);
// As WithExactValues for what may come to a list, such as ln(d): functions of measured values look into
// theirs.
ExprRef WithListWorkedOut(ExprObject const* value);
// The value with decimal numbers for all that is exact.
ExprRef WithDecimals(ExprObject const* value);
