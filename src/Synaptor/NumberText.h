// Numbers as text, exactly: the shortest decimal digits that read back as the same double, the nearest double
// to any digits, integers of any size and base, and the number syntax that they are written in.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// 0.d1d2d3… × 10^point, the fewest digits that read back as the same double.
struct ShortestDigits
{
    bool negative = false;
    int count = 0; // 0 for zero, -1 for an infinity or a NaN
    int point = 0;
    char digits[17] = {}; // '0' to '9'
};

ShortestDigits FindShortestDigits(double value);

// What stands where in a number: a sign, digits with at most one point, perhaps after "base^^", perhaps
// followed by a precision mark (one backquote, or one or two and a number) and "*^" with an exponent.
struct NumberSyntax
{
    bool negative = false;
    int base = 10;
    std::string_view digits;    // letters count as digits beyond 9; at most one "."
    std::string_view precision; // backquotes and what follows them
    std::string_view exponent;  // an integer with its sign, without "*^"
    bool isInteger() const { return !hasPoint && precision.empty() && exponent.empty(); }
    bool hasPoint = false;
};

// Takes the text apart; false when it is no number. Digits that the base does not have are none.
bool ParseNumberSyntax(std::string_view text, NumberSyntax& number);

// The nearest double: an infinity beyond the largest, a zero below the smallest. The precision mark does not
// matter.
double NearestDouble(NumberSyntax const& number);
// The same for digits with at most one point and any exponent of ten.
double NearestDouble(std::string_view decimalDigits, std::int64_t exponent = 0);

// The integer of these digits in another base, without leading zeros.
std::string ConvertInteger(std::string_view digits, int fromBase, int toBase = 10);
// Reads a decimal integer with its sign; false when it has other characters or does not fit.
bool ParseInteger(std::string_view text, std::int64_t& value);
