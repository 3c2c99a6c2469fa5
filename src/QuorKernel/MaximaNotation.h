// Maxima's own language in the trees of this kernel. Its names stand in a context of their own, so that e is
// no number and I a letter; sums, products, powers and roots are those of the kernel.
#pragma once

#include "Expressions/ExprObject.h"
#include "QuorKernel/DisplayedHeads.h"

#include <initializer_list>
#include <optional>
#include <span>
#include <string>
#include <string_view>

inline constexpr std::string_view MaximaContext = "Maxima`";

constexpr std::string_view WithoutMaximaContext(std::string_view name)
{
    return name.starts_with(MaximaContext) ? name.substr(MaximaContext.size()) : name;
}
ExprRef MaximaName(std::string_view name);
ExprRef MaximaCall(std::string_view head, std::span<ExprRef const> arguments);
inline ExprRef MaximaCall(std::string_view head, std::initializer_list<ExprRef> arguments)
{
    return MaximaCall(head, std::span(arguments.begin(), arguments.size()));
}

// As lines hold it, in UTF-8: signs of formulas such as π and ² are written as maxima knows them.
std::string LinesForMaxima(std::u16string_view typed);
// π for %pi.
std::string SignOfMaximaName(std::string_view name);
// 1.5e-3 and 3.14b0.
std::string NumberInMaxima(std::string_view digits);

// How a call in this language is written: f(x, y), a[1, 2], [x, y], x = y.
struct MaximaForm
{
    enum class Name
    {
        None,
        Head,
        FirstPart
    };
    Name name;
    std::string_view open, sign;
    std::u16string_view signInBooks;
    std::string_view close;
    char const* bindsLike; // this operator of the kernel; null where it has brackets
};
std::optional<MaximaForm> MaximaFormOf(ExprObject const* expression);
// Matrices, sets and indices; null for all else.
ExprRef MakeMaximaBox(ExprObject const* expression, ExprFunction const& toBoxes);
// Integrals, sums, limits and derivatives that maxima has left as they are, with their signs. They stand
// among others as a product does.
ExprRef MakeMaximaNotation(ExprObject const* expression, ExprFunction const& toBoxes);

// What this kernel says in its own names: Integrate[x, {x, 0, 1}] is integrate(x, x, 0, 1).
ExprRef InMaximasNames(ExprObject const* expression);
