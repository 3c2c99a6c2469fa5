// Numbers as text, exactly: the shortest decimal digits that read back as the same double, the nearest double
// to any digits, integers in other bases, and the syntax in which links, notebooks and expressions write
// them: "2.5", "1.5*^10", "0.30000000000000004`", "1.5`20*^-7", "16^^ff".
#pragma once

#include <string>
#include <string_view>

// When a backquote marks a real as one of machine precision.
enum class PrecisionMark
{
    Never,
    BeyondSixteenDigits,
    Always
};
inline constexpr int LongestRealText = 26;
// Writes the text and a closing 0 and gives the length; infinities and NaN are "Infinity" and "NaN".
int WriteRealText(double value, PrecisionMark mark, char* text);

enum class RealReading
{
    Read,
    Malformed,
    NotMachine, // a precision of its own, or more than 17 digits without a mark
    Overflow,
    Underflow, // nonzero, but the nearest double is 0
    Subnormal  // read, with fewer digits than a double usually has
};
// Reads a decimal number of machine precision. Blanks and continued lines inside it are skipped.
RealReading ReadRealText(std::string_view text, double& value);

// What stands where in a number of any size and precision.
struct NumberSyntax
{
    bool negative = false;
    bool hasPoint = false;
    int base = 10;
    std::string_view digits;    // letters count as digits beyond 9; at most one point
    std::string_view precision; // the backquotes and what follows them
    std::string_view exponent;  // of the base, with its sign, without "*^"

    bool isInteger() const { return !hasPoint && precision.empty() && exponent.empty(); }
};
// False when the text is no number, or has digits that its base lacks.
bool ParseNumberSyntax(std::string_view text, NumberSyntax& number);
// The nearest double, whatever the precision: an infinity beyond the largest, a zero below the smallest.
double NearestDouble(NumberSyntax const& number);
// The decimal digits of an integer written in another base.
std::string DecimalInteger(std::string_view digits, int base);
