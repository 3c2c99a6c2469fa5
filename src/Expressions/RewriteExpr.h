// The few rewritings and comparisons of expressions that several folders share. An argument stays as it is;
// the result may share its parts, or be the argument itself.
#pragma once

#include "Expressions/ExprObject.h"

#include <functional>

// Whether there are arguments to rewrite. A sparse array stands for more than anybody could hold: like an
// atom it comes back as it was.
bool HasArguments(ExprObject const* expression);
// Handles to the arguments, for whoever changes some; the elements of a packed array.
std::vector<ExprRef> ArgumentsOf(ExprObject const* expression);
// What stands in a list; anything else is the only item.
std::vector<ExprRef> ItemsOf(ExprObject const* expression);
ExprRef ExprAppend(ExprRef expression, ExprRef argument);
// Puts first and last around the arguments, under the same head.
ExprRef ExprWithFirstAndLast(ExprRef expression, ExprRef first, ExprRef last);
// Null for null; the expression itself for an i outside 1 to its length.
ExprRef ExprReplacePart(ExprRef expression, int i, ExprRef part);
// The change applied to the head and to every argument. The elements of a packed array count as arguments, so
// whoever changes no numbers leaves such arrays out.
using ExprChange = std::function<ExprRef(ExprObject const* part)>;
ExprRef ExprMapParts(ExprObject const* expression, ExprChange const& change);
// Every part that is one of the old expressions, heads and the whole included, becomes the matching new one.
ExprRef ExprReplaceAll(ExprRef expression, std::span<ExprRef const> oldParts,
                       std::span<ExprRef const> newParts);
// Slot[1], Slot[2] … replaced by the arguments in order. Functions inside the body keep their own slots.
ExprRef SubstituteSlots(ExprRef body, std::span<ExprObject const* const> arguments);

// Numbers are equal when they differ by at most the tolerance, other atoms by identity, the rest part by
// part.
bool NumbersEqualWithin(ExprObject const* a, ExprObject const* b, double tolerance);
