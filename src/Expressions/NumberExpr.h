// Numbers between their text and their expressions.
#pragma once

#include "Expressions/ExprObject.h"

// What a number's text stands for: an integer of 64 bits, a machine real, or the text of any other integer or
// real.
struct NumberValue
{
    enum Kind
    {
        None,
        Integer,
        Real,
        LongInteger,
        PreciseReal
    };
    Kind kind = None;
    std::int64_t integer = 0;
    double real = 0;
    std::string text; // decimal digits with their sign, or a real as it was written
};
NumberValue ReadNumber(std::string_view text);

// The number of a token, with or without a sign; null when the text is no number.
ExprRef MakeNumberExpr(std::string_view text);
// The number whose written form is exactly this text, else null.
ExprRef NumberFromExactText(std::string_view text, bool integer);

// The longest text of a machine number, its closing 0 included.
inline constexpr int LongestMachineNumber = 27;
std::string_view WriteMachineInteger(int value, char (&buffer)[LongestMachineNumber]);
std::string_view WriteMachineReal(double value, char (&buffer)[LongestMachineNumber]);
// The text of any number. That of a machine number is written into the buffer.
std::string_view WriteNumber(ExprObject const* number, char (&buffer)[LongestMachineNumber]);
