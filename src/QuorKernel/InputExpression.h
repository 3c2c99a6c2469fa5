// The expressions that the reader of text gives, as they are meant here: with operands in their places,
// symbols in their contexts, and = in conditions as ==.
#pragma once

#include "Expressions/ExprObject.h"

#include <span>
#include <string>
#include <string_view>

// The operands are the boxes that stand by name in the source. Throws a SyntaxFault.
ExprRef CompleteExpression(ExprObject const* read, std::string_view source,
                           std::span<ExprRef const> operands);

// Neither what stands in a structure, such as an index, nor factors nor what stands behind /. give a name a
// value: P(X = 2), x^2 /. {x = 3}. Nor does what a name is given, which may be an equation.
ExprRef AssigningNothing(ExprObject const* part);

// The reader of text takes operators that are characters of their own for letters. Empty without any.
std::string OperatorIn(std::u16string_view name);
// ½ and its like.
struct Fraction
{
    std::string_view sign, value;
};
// With whose sign the token begins; null without one.
Fraction const* FractionIn(std::string_view token);
// f[x_, y_]: the left side of what defines a function.
bool IsFunctionPattern(ExprObject const* target);
