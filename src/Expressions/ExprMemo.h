// Expressions as arguments of remembered results: they live as long as the result is remembered.
#pragma once

#include "Containers/CachedMap.h"
#include "Expressions/ExprObject.h"

template <>
struct CachedArgumentHold<ExprObject const*>
{
    CachedArgumentHold() = default;
    explicit CachedArgumentHold(ExprObject const* expression) : held(expression) {}

    ExprRef held;
};
