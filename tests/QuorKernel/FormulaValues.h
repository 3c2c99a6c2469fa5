// The values of formulas at points, apart from everything that the program knows of mathematics.
#pragma once

#include "Expressions/ExprObject.h"

#include <complex>
#include <map>
#include <set>
#include <string>

namespace test {

using Complex = std::complex<double>;
using Point = std::map<std::string, Complex, std::less<>>;

// What f[x] and its derivatives are, for formulas that hold an unknown function.
struct KnownFunction
{
    std::string name, variable;
    ExprRef value;
};

bool holdsAt(ExprObject const* condition, Point const& point);
// NaN for what has no value.
Complex valueAt(ExprObject const* formula, Point const& point, KnownFunction const* known = nullptr);
Complex derivativeAt(ExprObject const* formula, std::string const& variable, int order, Point const& point);
void addVariables(ExprObject const* formula, std::set<std::string>& variables);
// What the program sends of a result that was copied into an input, among other things: without blanks, and
// with sin(x)² as the name beside a raised bracket.
ExprRef asSent(ExprObject const* boxes);
bool areNear(Complex a, Complex b, double tolerance = 1e-6);

}
