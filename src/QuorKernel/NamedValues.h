// Names that stand for something else from the start: colours, looks of lines, numbers.
#pragma once

#include "Expressions/ExprObject.h"

#include <string>
#include <string_view>
#include <vector>

std::vector<std::string_view> NamedValueNames();
bool IsNamedValue(std::string_view name);
// Whether it is a number: Pi and the like.
bool IsConstant(std::string_view name);
// What Red, Thick and the like stand for; null for any other name. Pi and the like keep their names.
ExprRef MakeNamedValue(std::string_view name);
// Constants have signs in formulas: \[Pi] for Pi. Each gives the name itself where there is no other.
std::string NameOfSign(std::string_view symbol);
std::string SignOfName(std::string_view symbol);
std::vector<std::u16string_view> NamedSigns();
// The value with Pi and the like as machine numbers. The expression itself where it holds none of them.
ExprRef EvaluateConstants(ExprObject const* expression);
