// Numbers between their text and their expressions.
#pragma once

#include "Expressions/ExprObject.h"

// The number of a token, with or without a sign; null when the text is no number.
ExprRef MakeNumberExpr(std::string_view text);
// The number whose written form is exactly this text, else null.
ExprRef NumberFromExactText(std::string_view text, bool integer);

// The longest text of a machine number, its closing 0 included.
inline constexpr int LongestMachineNumber = 27;
// The text of any number. That of a machine number is written into the buffer.
std::string_view WriteNumber(ExprObject const* number, char (&buffer)[LongestMachineNumber]);
