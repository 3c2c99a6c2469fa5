#include "Expressions/ExprArray.h"

namespace {

ExprArray& pool()
{
    static ExprArray expressions(256);
    return expressions;
}

}

ExprObject const* ReleaseExprLater(ExprRef expression)
{
    ExprObject const* const borrowed = expression.get();
    if (borrowed)
        pool().push(std::move(expression));
    return borrowed;
}

void ReleaseWaitingExprs()
{
    pool().removeAll();
}
