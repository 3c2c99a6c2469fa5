// Expressions as boxes, and as text on one line.
#pragma once

#include "Expressions/ExprObject.h"

#include <string>

ExprRef MakeBoxes(ExprObject const* expression);
// Link text. In OutputForm strings stand without their quotes.
std::string WriteForm(ExprObject const* expression, ExprObject const* form);
// For maxima to read, what stands in its own names. Where matrices may be, a product is that of matrices.
std::string WriteMaxima(ExprObject const* expression, bool mayHoldMatrices);
