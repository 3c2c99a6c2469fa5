// Functions that stand in formulas as they are called, such as sin x.
#pragma once

#include <algorithm>
#include <iterator>
#include <string_view>

inline constexpr std::u16string_view FunctionWords[] = {
    u"sin",  u"cos",  u"tan",  u"cot", u"sec", u"csc", u"arcsin", u"arccos", u"arctan",
    u"sinh", u"cosh", u"tanh", u"exp", u"log", u"ln",  u"lim",    u"max",    u"min",
    u"sup",  u"inf",  u"det",  u"dim", u"ker", u"deg", u"gcd",    u"mod",    u"arg"};

inline bool IsFunctionWord(std::u16string_view word)
{
    return std::ranges::find(FunctionWords, word) != std::end(FunctionWords);
}

// Written as one word with its argument, such as cosθ.
inline bool IsFunctionWithArgument(std::u16string_view word)
{
    return !word.empty() && word.back() > u'\x7F' && IsFunctionWord(word.substr(0, word.size() - 1));
}

// Of tan x = sin x/cos x and T = ln 2/k all is divided. A logarithm is often that of a quotient, as in
// ln V₂/V₁, and a limit always.
inline bool IsDividedWithArgument(std::u16string_view word, std::u16string_view argument)
{
    constexpr std::u16string_view others[] = {u"lim", u"max", u"min", u"sup", u"inf", u"gcd", u"mod"};
    const bool isOfNumber = !argument.empty() && argument.front() >= u'0' && argument.front() <= u'9';
    return IsFunctionWord(word) && std::ranges::find(others, word) == std::end(others) &&
           (isOfNumber || (word != u"ln" && word != u"log"));
}
