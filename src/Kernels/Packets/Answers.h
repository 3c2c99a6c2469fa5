// What the answers to kernels are made of.
#pragma once

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/Text/UTF8.h"

#include <string_view>

inline ExprRef TruthExpr(bool value)
{
    return value ? Symbol::True : Symbol::False;
}

// Of a path or another text of the program's own.
inline ExprRef TextExpr(std::string_view utf8)
{
    return MakeStringExprFromUnicode(FromUTF8(utf8));
}

// One character for each byte.
inline ExprRef BytesExpr(std::string_view bytes)
{
    return MakeStringExprFromBytes({reinterpret_cast<std::uint8_t const*>(bytes.data()), bytes.size()});
}

// "name" -> value
inline ExprRef NamedValueExpr(char const* name, ExprRef value)
{
    return MakeRuleExpr(MakeStringExpr(name), std::move(value));
}

// name -> value
inline ExprRef SymbolRuleExpr(char const* name, ExprRef value)
{
    return MakeRuleExpr(MakeSymbolExpr(name), std::move(value));
}
