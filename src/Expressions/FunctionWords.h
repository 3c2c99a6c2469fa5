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
