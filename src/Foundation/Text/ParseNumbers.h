// Numbers in the program's own notation, in which "*^" stands before the exponent and a backquote marks
// machine precision, and numbers in text that people typed.
#pragma once

#include "Foundation/Types.h"
#include "Synaptor/NumberText.h"

#include <string>
#include <string_view>

// A number of PostScript: an optional sign, digits, point and exponent. Each part may be missing, so that "-"
// and "e" are 0. False when anything else stands in the text.
bool ParseDecimalNumber(std::string_view text, double* value);

// "1.5e+10", as printf writes it, becomes "1.5*^10". The flags add a point and a precision mark where they
// are missing.
std::string ConvertExponentMarks(std::string_view number, bool addPoint = false,
                                 bool addPrecisionMark = false);

// Leaves out whatever cannot belong to a number: "abc-12x3" is -123. 0 when nothing is left.
double ParseDoubleFromString(std::string_view text);

// Whether only signs and digits stand there, as in √2, 2π and 3²: that is a value, and no name.
bool IsCalculation(std::u16string_view text);
