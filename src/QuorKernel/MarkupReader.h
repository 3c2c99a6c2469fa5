// Formulas of other programs, as boxes. Null for what can't be read.
#pragma once

#include "Expressions/ExprObject.h"

#include <string_view>

ExprRef BoxesOfMathML(std::u16string_view markup);
// What is common in formulas: fractions, roots, scripts, brackets, letters and signs by name, matrices.
ExprRef BoxesOfTeX(std::u16string_view source);
