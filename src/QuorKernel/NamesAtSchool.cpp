#include "QuorKernel/NamesAtSchool.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "QuorKernel/AlgebraFunctions.h"
#include "QuorKernel/DisplayedHeads.h"
#include "QuorKernel/Functions.h"
#include "QuorKernel/Kernel.h"
#include "QuorKernel/SymbolNames.h"

#include <algorithm>
#include <cstring>
#include <ranges>
#include <vector>

namespace {

struct OtherName
{
    std::string_view written, function;
};
// How books write functions, also in results.
constexpr OtherName bookNames[] = {
    {"ln", "Log"},          {"lg", "Log10"},        {"exp", "Exp"},        {"sin", "Sin"},
    {"cos", "Cos"},         {"tan", "Tan"},         {"cot", "Cot"},        {"sec", "Sec"},
    {"csc", "Csc"},         {"sinh", "Sinh"},       {"cosh", "Cosh"},      {"tanh", "Tanh"},
    {"coth", "Coth"},       {"arcsin", "ArcSin"},   {"arccos", "ArcCos"},  {"arctan", "ArcTan"},
    {"arcsinh", "ArcSinh"}, {"arccosh", "ArcCosh"}, {"arctanh", "ArcTanh"}};
// What else people call them: at school, on pocket calculators and in other programs.
constexpr OtherName otherNames[] = {{"acos", "ArcCos"},
                                    {"acosh", "ArcCosh"},
                                    {"acot", "ArcCot"},
                                    {"arsinh", "ArcSinh"},
                                    {"arcosh", "ArcCosh"},
                                    {"artanh", "ArcTanh"},
                                    {"asin", "ArcSin"},
                                    {"asinh", "ArcSinh"},
                                    {"atan", "ArcTan"},
                                    {"atan2", "ArcTan2"},
                                    {"atanh", "ArcTanh"},
                                    {"approx", "N"},
                                    {"average", "Mean"},
                                    {"gradient", "Grad"},
                                    {"len", "Length"},
                                    {"cbrt", "CubeRoot"},
                                    {"ceil", "Ceiling"},
                                    {"charpoly", "CharacteristicPolynomial"},
                                    {"conj", "Conjugate"},
                                    {"corr", "Correlation"},
                                    {"cosec", "Csc"},
                                    {"cov", "Covariance"},
                                    {"derivative", "D"},
                                    {"desolve", "DSolve"},
                                    {"determinant", "Det"},
                                    {"diff", "D"},
                                    {"differentiate", "D"},
                                    {"eigenvals", "Eigenvalues"},
                                    {"eigenvects", "Eigenvectors"},
                                    {"evalf", "N"},
                                    {"fact", "Factorial"},
                                    {"heaviside", "HeavisideTheta"},
                                    {"ilaplace", "InverseLaplaceTransform"},
                                    {"imag", "Im"},
                                    {"int", "Integrate"},
                                    {"integral", "Integrate"},
                                    {"inv", "Inverse"},
                                    {"isprime", "PrimeQ"},
                                    {"laplace", "LaplaceTransform"},
                                    {"lim", "Limit"},
                                    {"ncr", "Binomial"},
                                    {"nint", "NIntegrate"},
                                    {"linsolve", "LinearSolve"},
                                    {"npr", "FactorialPower"},
                                    {"partfrac", "Apart"},
                                    {"prod", "Product"},
                                    {"rank", "MatrixRank"},
                                    {"real", "Re"},
                                    {"root", "Surd"},
                                    {"rref", "RowReduce"},
                                    {"sgn", "Sign"},
                                    {"std", "StandardDeviation"},
                                    {"stddev", "StandardDeviation"},
                                    {"stdev", "StandardDeviation"},
                                    {"taylor", "Series"},
                                    {"trace", "Tr"},
                                    {"var", "Variance"}};

}

bool IsKnownFunction(std::string_view name)
{
    const ExprSymbolClass symbolClass = SymbolClass(MakeSymbolExpr(name).get());
    return IsFunctionName(name) || IsAlgebraName(name) || IsDisplayedHead(name) || IsPrimitive(name) ||
           symbolClass == ExprSymbolClass::Head || symbolClass == ExprSymbolClass::Held;
}

// By their names in small letters: sin, solve, stdev.
static std::map<std::string, std::string_view> const& functionsAtSchool()
{
    static const auto functions = [] {
        std::map<std::string, std::string_view> all;
        const std::span<OtherName const> tables[] = {bookNames, otherNames};
        for (auto const& table : tables)
            for (auto const& [written, function] : table)
                if (IsKnownFunction(function))
                    all.emplace(written, function);
        for (auto const& names : {FunctionNames(), AlgebraNames(), DisplayedHeadNames()})
            for (const std::string_view name : names)
                if (name.size() > 1 && !IsRequestName(name)) // argument(z) asks nothing of the front end
                    all.emplace(InSmallLetters(name), name);
        return all;
    }();
    return functions;
}

std::string FunctionOfSystem(std::string_view written)
{
    if (IsKnownFunction(written))
        return std::string(written);
    const auto function = functionsAtSchool().find(InSmallLetters(written));
    return function == functionsAtSchool().end() ? std::string() : std::string(function->second);
}

std::string FunctionMeantBy(std::string_view written)
{
    const ExprRef symbol = SymbolOfInput(written, Kernel::running().currentContext);
    const SymbolValues::Value value = Kernel::running().values.get(symbol.get());
    if (value.expression)
        return value.isFunction() ? std::string(written) : std::string();
    return FunctionOfSystem(written);
}

bool IsAlsoLetter(std::string_view written)
{
    constexpr std::string_view functions[] = {"Beta", "Gamma", "N", "Zeta"};
    return std::ranges::find(functions, FunctionOfSystem(written)) != std::end(functions);
}

bool IsFactorByItsValue(std::string_view written)
{
    return FunctionMeantBy(written).empty() && !FunctionOfSystem(written).empty();
}

std::vector<std::string> NamesAtSchool()
{
    const auto names = std::views::keys(functionsAtSchool());
    return {names.begin(), names.end()};
}

std::string_view NameInBooks(std::string_view function)
{
    auto const* const book = std::ranges::find(bookNames, function, &OtherName::function);
    return book == std::end(bookNames) ? std::string_view() : book->written;
}

bool StandsInEquations(std::string_view function)
{
    return !NameInBooks(function).empty() || function == "Abs" || function == "Sqrt";
}

std::string InverseInBooks(std::string_view function)
{
    std::string inverse = "Arc" + std::string(function);
    return IsFunctionName(inverse) ? inverse : std::string();
}
