// Every way to make an expression in code. Arguments are handles: who still needs one passes a copy, who does
// not moves it in; a borrowed pointer and a Symbol turn into a handle by themselves:
//
//     MakeFunctionExpr(Symbol::Cell, content, MakeStringExpr("Output"), MakeRuleExpr(Symbol::Background,
//     color))
#pragma once

#include "Expressions/ExprObject.h"
#include "Foundation/Types.h"

#include <initializer_list>

class String;

// The symbol of that name, taken as given, context included.
ExprRef MakeSymbolExpr(std::string_view name);
ExprRef MakeStringExpr(std::string_view linkText);
ExprRef MakeStringExprFromUnicode(std::u16string_view characters);
ExprRef MakeStringExprFromUnicode(String const& text);
// One character for each byte, zero bytes included.
ExprRef MakeStringExprFromBytes(std::span<std::uint8_t const> bytes);
ExprRef MakeIntegerExpr(int value);
ExprRef MakeIntegerExpr(std::int64_t value);
ExprRef MakeRealExpr(double value);
// The nearest integer, or the real itself.
ExprRef MakeCoordinateExpr(double value, bool asInteger);

// head[arguments…]
ExprRef MakeFunctionExpr(ExprRef head, std::span<ExprRef const> arguments);
template <class... Arguments>
requires(std::convertible_to<Arguments, ExprRef>&&...) ExprRef
    MakeFunctionExpr(ExprRef head, Arguments&&... arguments);
template <class... Arguments>
ExprRef MakeFunctionExpr(char const* headName, Arguments&&... arguments);

// Lists; those that can be packed are.
ExprRef MakeListExpr(std::span<ExprRef const> elements);
template <class... Elements>
requires(std::convertible_to<Elements, ExprRef>&&...) ExprRef MakeListExpr(Elements&&... elements);
ExprRef MakeListExpr(std::span<double const> values);
ExprRef MakeListExpr(std::span<int const> values);
ExprRef MakeListExpr(std::initializer_list<double> values);
ExprRef MakeListExpr(std::initializer_list<int> values);

// Arrays of any rank, in row order. Null when the dimensions do not multiply to the number of values.
ExprRef MakePackedArrayExpr(std::span<int const> dimensions, std::span<double const> values);
ExprRef MakePackedArrayExpr(std::span<int const> dimensions, std::span<int const> values);
ExprRef MakePackedArrayExpr(std::span<int const> dimensions, std::span<std::uint8_t const> values);
// Each position has as many numbers, from 1 on, as there are dimensions. Null when one stands outside, or
// twice.
ExprRef MakeSparseArrayExpr(std::span<int const> dimensions, ExprRef defaultValue,
                            std::span<int const> positions, std::span<ExprRef const> values);

ExprRef MakeRuleExpr(ExprRef left, ExprRef right);
ExprRef MakeRGBColorExpr(double red, double green, double blue);
// f itself when its head is Function, else Function[f].
ExprRef ToFunctionExpr(ExprRef f);
// f[x] for a pure function, else Function[f[#1]][x].
ExprRef MakeApplication(ExprRef f, ExprRef x);

template <class... Arguments>
requires(std::convertible_to<Arguments, ExprRef>&&...) ExprRef
    MakeFunctionExpr(ExprRef head, Arguments&&... arguments)
{
    ExprRef list[sizeof...(arguments) + 1] = {ExprRef(std::forward<Arguments>(arguments))...};
    return MakeFunctionExpr(std::move(head), std::span<ExprRef const>(list, sizeof...(arguments)));
}

template <class... Arguments>
ExprRef MakeFunctionExpr(char const* headName, Arguments&&... arguments)
{
    return MakeFunctionExpr(MakeSymbolExpr(headName), std::forward<Arguments>(arguments)...);
}

template <class... Elements>
requires(std::convertible_to<Elements, ExprRef>&&...) ExprRef MakeListExpr(Elements&&... elements)
{
    ExprRef list[sizeof...(elements) + 1] = {ExprRef(std::forward<Elements>(elements))...};
    return MakeListExpr(std::span<ExprRef const>(list, sizeof...(elements)));
}
