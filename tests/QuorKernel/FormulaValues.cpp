#include "FormulaValues.h"

#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"

#include <cmath>
#include <functional>
#include <limits>
#include <numbers>
#include <span>
#include <string_view>
#include <vector>

namespace test {

namespace {

constexpr double nan = std::numeric_limits<double>::quiet_NaN();

// Sums of their series are enough for the points of tests.
Complex erf(Complex x)
{
    Complex term = x, sum = x;
    for (int n = 1; n < 200; ++n) {
        term *= -x * x / double(n);
        sum += term / double(2 * n + 1);
    }
    return sum * 2. / std::sqrt(std::numbers::pi);
}

Complex sineIntegral(Complex x)
{
    Complex term = x, sum = x;
    for (int n = 1; n < 100; ++n) {
        term *= -x * x / double(2 * n * (2 * n + 1));
        sum += term / double(2 * n + 1);
    }
    return sum;
}

// w with w e^w = x
Complex productLog(Complex x)
{
    Complex w = std::log(1. + x);
    for (int i = 0; i < 50; ++i)
        w -= (w * std::exp(w) - x) / (std::exp(w) * (w + 1.));
    return w;
}

using Function = std::function<Complex(Complex)>;

Complex ofReal(double (*function)(double), Complex x)
{
    return std::abs(x.imag()) < 1e-12 ? Complex(function(x.real())) : Complex(nan);
}

std::map<std::string_view, Function> const& functions()
{
    static const std::map<std::string_view, Function> all = {
        {"Sin", [](Complex x) { return std::sin(x); }},
        {"Cos", [](Complex x) { return std::cos(x); }},
        {"Tan", [](Complex x) { return std::tan(x); }},
        {"Cot", [](Complex x) { return 1. / std::tan(x); }},
        {"Sec", [](Complex x) { return 1. / std::cos(x); }},
        {"Csc", [](Complex x) { return 1. / std::sin(x); }},
        {"ArcSin", [](Complex x) { return std::asin(x); }},
        {"ArcCos", [](Complex x) { return std::acos(x); }},
        {"ArcTan", [](Complex x) { return std::atan(x); }},
        {"Sinh", [](Complex x) { return std::sinh(x); }},
        {"Cosh", [](Complex x) { return std::cosh(x); }},
        {"Tanh", [](Complex x) { return std::tanh(x); }},
        {"ArcSinh", [](Complex x) { return std::asinh(x); }},
        {"ArcCosh", [](Complex x) { return std::acosh(x); }},
        {"ArcTanh", [](Complex x) { return std::atanh(x); }},
        {"Exp", [](Complex x) { return std::exp(x); }},
        {"Sqrt", [](Complex x) { return std::sqrt(x); }},
        {"Abs", [](Complex x) { return Complex(std::abs(x)); }},
        {"Log10", [](Complex x) { return std::log(x) / std::numbers::ln10; }},
        {"Conjugate", [](Complex x) { return std::conj(x); }},
        {"Sign", [](Complex x) { return Complex(double((x.real() > 0) - (x.real() < 0))); }},
        {"Gamma", [](Complex x) { return ofReal(std::tgamma, x); }},
        {"Factorial", [](Complex x) { return ofReal(std::tgamma, x + 1.); }},
        {"Erf", erf},
        {"SinIntegral", sineIntegral},
        {"ProductLog", productLog}};
    return all;
}

Complex valueOfSymbol(std::string_view name, Point const& point)
{
    static const Point constants = {{"Pi", std::numbers::pi},
                                    {"E", std::numbers::e},
                                    {"I", Complex(0, 1)},
                                    {"Degree", std::numbers::pi / 180},
                                    {"GoldenRatio", std::numbers::phi},
                                    {"Infinity", std::numeric_limits<double>::infinity()}};
    if (const auto found = point.find(name); found != point.end())
        return found->second;
    const auto found = constants.find(name);
    return found == constants.end() ? Complex(nan) : found->second;
}

// Of f[x], f'[x] and f[0].
Complex valueOfKnown(ExprObject const* call, Point const& point, KnownFunction const& known)
{
    const bool isDerivative = !call->head()->isAtom();
    Point there = point;
    there[known.variable] = valueAt(call->part(1), point);
    return derivativeAt(known.value.get(), known.variable,
                        isDerivative ? call->head()->head()->partInteger(1) : 0, there);
}

bool isCallOfKnown(ExprObject const* call, KnownFunction const* known)
{
    ExprObject const* const head = call->head();
    ExprObject const* const name = head->isAtom() ? head : head->part(1);
    return known && name && name->isSymbol() && name->text() == known->name;
}

}

bool holdsAt(ExprObject const* condition, Point const& point)
{
    const std::vector<ExprRef> parts = ArgumentsOf(condition);
    const auto holds = [&point](ExprRef const& part) { return holdsAt(part.get(), point); };
    if (condition->hasHead("And") || condition->isList())
        return std::ranges::all_of(parts, holds);
    if (condition->hasHead("Or"))
        return std::ranges::any_of(parts, holds);
    for (std::size_t i = 0; i + 1 < parts.size(); ++i) {
        const Complex a = valueAt(parts[i].get(), point), b = valueAt(parts[i + 1].get(), point);
        const bool isReal = std::abs(a.imag()) + std::abs(b.imag()) < 1e-9;
        const double difference = isReal ? a.real() - b.real() : std::nan("");
        const bool isLess = condition->hasHead("Less") || condition->hasHead("LessEqual");
        if (!(isLess ? difference < 0 : difference > 0))
            return false;
    }
    return true;
}

Complex valueAt(ExprObject const* formula, Point const& point, KnownFunction const* known)
{
    if (formula->isNumber())
        return formula->realValue();
    if (formula->isSymbol())
        return valueOfSymbol(formula->text(), point);
    if (formula->isAtom() || formula->length() == 0)
        return nan;
    if (formula->hasHead("Subscript"))
        return valueOfSymbol(formula->debugPrint(), point);
    if (isCallOfKnown(formula, known))
        return valueOfKnown(formula, point, *known);
    if (formula->isCallOf("If", 3))
        return valueAt(formula->part(holdsAt(formula->part(1), point) ? 2 : 3), point, known);
    // A constant of integration may have any value, and a whole one suits periods, too.
    if (formula->hasHead("C"))
        return formula->partInteger(1) + 1;
    std::vector<Complex> values;
    for (int i = 1; i <= formula->length(); ++i)
        values.push_back(valueAt(formula->part(i), point, known));
    if (formula->hasHead("Plus") || formula->hasHead("Times")) {
        const bool isSum = formula->hasHead("Plus");
        Complex result = isSum ? 0 : 1;
        for (const Complex value : values)
            result = isSum ? result + value : result * value;
        return result;
    }
    if (formula->hasHead("Power") && values.size() == 2)
        return values[0] == 0. ? (values[1].real() > 0 ? 0. : nan) : std::pow(values[0], values[1]);
    if (formula->hasHead("Log"))
        return values.size() == 2 ? std::log(values[1]) / std::log(values[0]) : std::log(values[0]);
    if (!formula->head()->isSymbol())
        return nan;
    const auto function = functions().find(formula->head()->text());
    return function == functions().end() ? Complex(nan) : function->second(values[0]);
}

Complex derivativeAt(ExprObject const* formula, std::string const& variable, int order, Point const& point)
{
    if (order == 0)
        return valueAt(formula, point);
    const double step = order == 1 ? 5e-4 : 2e-3;
    const auto at = [&](int steps) {
        Point there = point;
        there[variable] += steps * step;
        return derivativeAt(formula, variable, order > 2 ? order - 2 : 0, there);
    };
    if (order == 1)
        return (8. * (at(1) - at(-1)) - (at(2) - at(-2))) / (12 * step);
    return (16. * (at(1) + at(-1)) - (at(2) + at(-2)) - 30. * at(0)) / (12 * step * step);
}

void addVariables(ExprObject const* formula, std::set<std::string>& variables)
{
    const bool isIndexed = formula->hasHead("Subscript");
    if (formula->isSymbol() || isIndexed)
        variables.insert(isIndexed ? formula->debugPrint() : formula->text());
    for (int i = 1; !formula->isAtom() && !isIndexed && i <= formula->length(); ++i)
        addVariables(formula->part(i), variables);
}

ExprRef asSent(ExprObject const* boxes)
{
    if (boxes->isAtom())
        return boxes;
    ExprObject const* const call = boxes->isCallOf("SuperscriptBox", 2) ? boxes->part(1) : nullptr;
    if (call && call->isCallOf("RowBox", 1) && call->part(1)->isListOf(4) && call->part(1, 2)->isString() &&
        std::string_view(call->part(1)->text(2)) == "(") {
        std::vector<ExprRef> bracket = ArgumentsOf(call->part(1));
        const ExprRef name = asSent(bracket[0].get());
        bracket.erase(bracket.begin());
        const ExprRef raised =
            ExprReplacePart(boxes, 1, MakeFunctionExpr("RowBox", MakeListExpr(std::span(bracket))));
        return MakeFunctionExpr("RowBox", MakeListExpr(name, asSent(raised.get())));
    }
    if (!boxes->isList())
        return ExprMapParts(boxes, asSent);
    std::vector<ExprRef> parts;
    for (ExprRef const& part : ArgumentsOf(boxes))
        if (!part->isString() || std::string_view(part->text()) != " ")
            parts.push_back(asSent(part.get()));
    return MakeListExpr(std::span(parts));
}

bool areNear(Complex a, Complex b, double tolerance)
{
    return a == b || std::abs(a - b) <= tolerance * std::max({1., std::abs(a), std::abs(b)});
}

}
