#pragma once

#include "Expressions/ParseExpr.h"
#include "Options/Styles/StyleRules.h"

namespace test {

// The style with the options of a list of rules.
inline CellStyle* styleWith(CellStyle* style, char const* rules)
{
    const ExprRef list = ParseStringToExpr(rules);
    ExprObject const* const options = list.get();
    return ReadCellStyleFromExprs({&options, 1}, style);
}

}
