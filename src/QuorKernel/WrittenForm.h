// What a name was said to be, before it was worked out for letters. The algebra takes those for numbers: A B
// - B A is 0, M x a matrix, and p - {1, 2} a list of two differences. Where they get lists, the form counts
// that was written.
#pragma once

#include "Expressions/ExprObject.h"

#include <span>
#include <vector>

struct WrittenForm
{
    ExprRef formula;
    std::vector<ExprRef> letters; // which had no value then
};

// But for the x of integrate(x^2, x, 0, a) and x^2 /. x -> a, which nothing outside of it can change.
std::vector<ExprRef> LettersIn(ExprObject const* formula);
// Those that have no value.
std::vector<ExprRef> UnsetLetters(ExprObject const* formula);

// As diff(x^3, x) and solve(x^2 = a, x)[[1]] do.
bool WorksOnLetters(ExprObject const* call);
// What works on a letter, as diff(x^3, x) in 1 + diff(x^3, x), is worked out: that gives a formula, in which
// its value stands later. It waits for other letters that are to come.
ExprRef WithFormulasOfLetters(ExprObject const* part, std::span<ExprRef const> toCome = {});

// Whether it is a list, or holds one.
bool HoldsList(ExprRef const& part);
// The same for a matrix.
bool HoldsMatrix(ExprRef const& part);
