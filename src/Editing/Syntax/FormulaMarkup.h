// Formulas for other programs.
#pragma once

#include <string>

class ExprObject;

// By way of the kernel; empty without one.
std::u16string MathMLOfBoxes(ExprObject const* boxes);
