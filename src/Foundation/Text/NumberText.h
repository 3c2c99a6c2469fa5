// Numbers in the program's own notation, in which "*^" stands before the exponent and a backquote marks
// machine precision, and numbers in text that people typed.
#pragma once

#include "Foundation/Types.h"
#include "Synaptor/NumberText.h"

#include <string>
#include <string_view>

// What reading a machine number can come to.
constexpr int kMRealRead = 0;
constexpr int kMRealMalformed = -1;
constexpr int kMRealNotMachine = -2; // it has a precision of its own, or more than 17 digits without a mark
constexpr int kMRealOverflow = -3;
constexpr int kMRealUnderflow = -4;
constexpr int kMRealSubnormal = -5; // read all the same

// The shortest text that reads back as the same number; the buffer holds LongestRealText + 1 bytes.
int MRealToString(char* buffer, double value, PrecisionMark mark);
std::string MRealToString(double value, PrecisionMark mark = PrecisionMark::BeyondSixteenDigits);
int StringToMReal(double* value, std::string_view text);

// A number of PostScript: an optional sign, digits, point and exponent. Each part may be missing, so that "-"
// and "e" are 0. False when anything else stands in the text.
bool ParseDecimalNumber(std::string_view text, double* value);

// "1.5e+10", as printf writes it, becomes "1.5*^10". The flags add a point and a precision mark where they
// are missing.
std::string ConvertExponentMarks(std::string_view number, bool addPoint = false,
                                 bool addPrecisionMark = false);

// These leave out whatever cannot belong to a number: "abc-12x3" is -123. 0 when nothing is left.
long ParseLongFromString(std::string_view text);
double ParseDoubleFromString(std::string_view text);
