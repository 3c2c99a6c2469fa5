// What the answers to kernels are made of.
#pragma once

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"

inline ExprRef TruthExpr(bool value)
{
    return value ? Symbol::True : Symbol::False;
}

// "name" -> value
inline ExprRef NamedValueExpr(char const* name, ExprRef value)
{
    return MakeRuleExpr(MakeStringExpr(name), std::move(value));
}
