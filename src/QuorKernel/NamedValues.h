// Names that stand for something else from the start: colours, looks of lines, numbers.
#pragma once

#include "Expressions/ExprObject.h"

#include <string_view>
#include <vector>

std::vector<std::string_view> NamedValueNames();
bool IsNamedValue(std::string_view name);
// What Red, Thick and the like stand for; null for any other name. Pi and the like keep their names.
ExprRef MakeNamedValue(std::string_view name);
// The value with Pi and the like as machine numbers. The expression itself where it holds none of them.
ExprRef EvaluateConstants(ExprObject const* expression);
