// The algebra takes letters for numbers. To those A B - B A is 0, M x a matrix, and p - {1, 2} a list of two
// differences. Where matrices come in for letters, or in such formulas lists, they are worked out as they
// were written.
#pragma once

#include "Expressions/ExprObject.h"

#include <vector>

struct FormForLists
{
    ExprRef formula = {}; // null where there is none
    bool isForVectors = false;
    ExprRef letters = {}; // a list of those without a value when it was written

    bool takes(ExprObject const* value) const;
};

// The letters in it that have no value.
std::vector<ExprRef> UnsetLetters(ExprObject const* formula);
// Of what is written about these letters, and of the value that it has for numbers.
FormForLists MakeFormForLists(ExprRef const& formula, std::vector<ExprRef> const& letters,
                              ExprRef const& value);
