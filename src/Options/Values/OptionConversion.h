// Between the expressions of option values and their typed forms, by value type.
#pragma once

#include "Options/OptionValue.h"

// What layout can work with: points, and factors.
constexpr int LargestFontSize = 5000;
constexpr double SmallestMagnification = 0.01, LargestMagnification = 100;

// Whether the expression, which is evaluated, is a value of that type; `data` then has its typed form.
// Keywords and their codes are those of the option. A list that was given as its only element becomes the
// list.
[[nodiscard]] bool ReadOptionData(CommandOrOption option, OptionValueType type, ExprRef& value,
                                  OptionData& data);

// The keyword's code in the option's list, for a symbol, a string, or an infinity.
[[nodiscard]] bool ReadKeyword(CommandOrOption option, ExprObject const* expression, int& code);

// A number as options write it: the keyword of that code, else an integer when it is whole.
ExprRef NumberOrKeywordExpr(CommandOrOption option, double value);
// The same, but numbers stay reals.
ExprRef RealOrKeywordExpr(CommandOrOption option, double value);
ExprRef SixteenthsOrKeywordExpr(CommandOrOption option, int value);
// A keyword as symbol, or as string where the option wants it so.
ExprRef KeywordExpr(CommandOrOption option, char const* keyword);
// The keywords of the bits that are set; a single one as itself.
ExprRef KeywordSetExpr(CommandOrOption option, std::uint32_t bits);
