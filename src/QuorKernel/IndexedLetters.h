// To the algebra v₀ and x_max are letters like any others.
#pragma once

#include "Expressions/ExprObject.h"

#include <vector>

class IndexedLetters
{
public:
    // The expression with a symbol for each name that has an index. Where a sum counts by the index, x_n
    // stands for several.
    ExprRef toSymbols(ExprObject const* expression);
    // What has come back, with the names as they were.
    ExprRef toNames(ExprObject const* expression) const;

private:
    ExprRef replaced(ExprObject const* expression, std::vector<ExprRef> const& counters);

    std::vector<ExprRef> names, symbols;
};
