// Functions that people define for numbers, and then give a list.
#pragma once

#include "Expressions/ExprObject.h"

#include <functional>
#include <vector>

// Whether a function is about one number at a time, and about each one of a list.
bool IsForNumbers(ExprRef const& function, std::vector<ExprRef> const& arguments);

struct FunctionOfLists
{
    ExprObject const* name;
    ExprRef formula; // with # for what it is given
    std::vector<ExprRef> const& arguments;
};
// What it says of a list as a whole, or else of each entry: after f(n) = sum(k!, k, 1, n) and
// g(a) = x /. solve(x^3 + x = a, x)[[1]], f({2, 3}) and g({2, 3}) are lists of two values.
ExprRef ValueForLists(FunctionOfLists const& function, std::function<ExprRef()> const& valueOfWhole);
