// Arithmetic on machine numbers beyond sums, products and powers, and comparisons.
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/NumberExpr.h"
#include "Expressions/RewriteExpr.h"
#include "QuorKernel/AlgebraFunctions.h"
#include "QuorKernel/ExactValues.h"
#include "QuorKernel/Functions.h"
#include "QuorKernel/IndexedLetters.h"
#include "QuorKernel/Kernel.h"
#include "QuorKernel/NamedValues.h"
#include "QuorKernel/Remarks.h"
#include "QuorKernel/SpecialFunctions.h"
#include "QuorKernel/Variables.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>
#include <numbers>
#include <optional>
#include <random>
#include <span>
#include <string>

namespace {

// So far doubles tell all integers apart: the next one stands for its neighbour, too.
constexpr double largestExact = 9007199254740991;
// What the last bits of calculated numbers may come to.
constexpr double noise = 0x1p-46;

bool keepsExact()
{
    return Kernel::running().keepsExact;
}

bool isKnownInteger(ExprObject const* value)
{
    return value->isMachineInteger() ||
           (value->kind() == ExprKind::BigInteger && std::abs(value->realValue()) <= largestExact);
}

// However long they are typed, numbers are calculated with as doubles, unless they are to stay exact.
bool isKnownNumber(ExprObject const* value)
{
    return value->isMachineReal() || (keepsExact() ? isKnownInteger(value) : value->fitsMachineNumber());
}

bool areKnownNumbers(ExprObject const* call)
{
    for (int i = 1; i <= call->length(); ++i)
        if (!isKnownNumber(call->part(i)))
            return false;
    return call->length() > 0;
}

bool areKnownIntegers(ExprObject const* call)
{
    for (int i = 1; i <= call->length(); ++i)
        if (!isKnownInteger(call->part(i)))
            return false;
    return true;
}

// An integer that is not exact becomes a real.
ExprRef makeNumber(double value, bool isInteger)
{
    return isInteger && std::abs(value) <= largestExact ? MakeIntegerExpr(std::int64_t(value))
                                                        : MakeRealExpr(value);
}

// Of lists entry by entry, with what is no list at each of them. Null where there is none, or they differ in
// length.
ExprRef calculateEntries(ExprObject const* head, std::vector<ExprRef> const& operands)
{
    std::vector<std::vector<ExprRef>> calls;
    for (ExprRef const& operand : operands)
        if (operand->isList() && calls.empty())
            calls.resize(std::size_t(operand->length()));
        else if (operand->isList() && operand->length() != int(calls.size()))
            return nullptr;
    if (calls.empty())
        return nullptr;
    for (ExprRef const& operand : operands) {
        const std::vector<ExprRef> entries =
            operand->isList() ? ArgumentsOf(operand.get()) : std::vector(calls.size(), operand);
        for (std::size_t i = 0; i < calls.size(); ++i)
            calls[i].push_back(entries[i]);
    }
    std::vector<ExprRef> values;
    for (std::vector<ExprRef> const& call : calls)
        values.push_back(Evaluate(MakeFunctionExpr(head, std::span(call)).get()));
    return MakeListExpr(std::span(values));
}

bool isInexact(ExprObject const* value)
{
    const auto isReal = [](ExprObject const* number) {
        return isKnownNumber(number) && !isKnownInteger(number);
    };
    return isReal(value) || (value->isCallOf(Symbol::Power) && isReal(value->part(1)));
}

// Doubles have few digits of 0.5^1070, and none of e^-1000.: the algebra has all.
bool isTooSmall(double value)
{
    return keepsExact() && std::abs(value) < std::numeric_limits<double>::min();
}

// Of 2.5 Pi, which one number makes inexact. Null where it is none.
ExprRef calculateConstants(ExprObject const* call)
{
    if (std::ranges::none_of(ArgumentsOf(call), isInexact, &ExprRef::get))
        return nullptr;
    ExprRef value = keepsExact() ? WithDecimals(call) : EvaluateConstants(call);
    return value->isNumber() && !isTooSmall(value->realValue()) ? value : nullptr;
}

// Whole numbers whose result is none: 1/3, 2^200.
ExprRef exactOr(ExprRef result, ExprObject const* call)
{
    return keepsExact() && areKnownIntegers(call) && !isKnownInteger(result.get()) ? nullptr : result;
}

// The algebra has yet to make a row of v/norm(v).
bool isTable(ExprObject const* value)
{
    ExprObject const* const row = value->isList() && value->length() > 0 ? value->part(1) : nullptr;
    return row &&
           (row->isList() || (row->contains(BuiltinSymbol(Symbol::List)) && WithExactValues(row)->isList()));
}

// Products and powers of matrices are the algebra's, also where decimals are wanted.
bool isMatrix(ExprObject const* value)
{
    return isTable(value) && Kernel::running().algebra.isInstalled();
}

// What the algebra has yet to work out may come to a list itself, as may the parameter of a function and a
// case that holds a list, but not ln(2).
bool isOpen(ExprObject const* operand)
{
    std::vector<ExprRef> const& letters = Kernel::running().values.open;
    const auto isNumber = [operand] {
        return !operand->contains(BuiltinSymbol(Symbol::List)) && WithDecimals(operand)->isNumber();
    };
    const bool mayBeList = operand->isSymbol()
                               ? IsAmong(operand, letters)
                               : operand->isCall() && !operand->isList() &&
                                     (IsFormula(operand) || operand->contains(BuiltinSymbol(Symbol::List)));
    return mayBeList && (keepsExact() ? !isNumber() : AwaitsMatrices(operand));
}

// After x = {1, 2, 3}, y - fit({x, y}, {1, x}, x) takes each entry of x for its own entry of y.
ExprRef withListsOfLetters(ExprRef const& operand)
{
    std::vector<ExprRef> letters, lists;
    for (ExprRef const& letter : LettersWithin(operand.get()))
        if (ExprRef list = ListOfLetter(letter)) {
            letters.push_back(letter);
            lists.push_back(std::move(list));
        }
    return letters.empty() ? operand
                           : Evaluate(ReplaceLetters(WithExactValues(operand.get()), letters, lists).get());
}

// Null where one of them may yet come to a list.
ExprRef calculateKnownEntries(ExprObject const* call)
{
    const std::vector<ExprRef> given = ArgumentsOf(call);
    if (std::ranges::none_of(given, &ExprObject::isList, &ExprRef::get))
        return nullptr;
    std::vector<ExprRef> operands;
    std::ranges::transform(given, std::back_inserter(operands), withListsOfLetters);
    if (std::ranges::none_of(operands, isOpen, &ExprRef::get))
        return calculateEntries(call->head(), operands);
    return operands == given ? nullptr : MakeFunctionExpr(call->head(), std::span(operands));
}

// x = -3 and x = 3 are two solutions: their product, x^2 = -9, would say nothing of x.
void refuseSolutionsTogether(ExprObject const* call)
{
    ExprObject const* former = nullptr;
    for (ExprRef const& operand : ArgumentsOf(call)) {
        if (!operand->isCallOf(Symbol::Equal, 2) || !IsName(operand->part(1)) ||
            !LettersIn(operand->part(2)).empty())
            continue;
        if (former && former->part(1) == operand->part(1) && former->part(2) != operand->part(2)) {
            Kernel::running().report(
                "General", "solutions",
                Told("{1} and {2} hold apart. Their values alone are written {3} /. …",
                     {FormulaAsTyped(former), FormulaAsTyped(operand.get()), NameAsTyped(operand->part(1))}));
            throw NoValueSignal();
        }
        former = operand.get();
    }
}

ExprRef calculateOthers(ExprObject const* call)
{
    refuseSolutionsTogether(call);
    const ExprRef value = calculateConstants(call);
    return value ? value : calculateKnownEntries(call);
}

ExprRef add(ExprObject const* call, EvaluationData&)
{
    if (!areKnownNumbers(call)) {
        if (const std::optional<Remark> remark = keepsExact() ? RemarkOnSum(call) : std::nullopt)
            Kernel::running().report("General", remark->tag, remark->text);
        return calculateOthers(call);
    }
    const bool areIntegers = areKnownIntegers(call);
    double sum = 0, size = 0;
    for (int i = 1; i <= call->length(); ++i) {
        sum += call->partReal(i);
        size += std::abs(call->partReal(i));
    }
    if (!areIntegers && std::abs(sum) <= size * std::numeric_limits<double>::epsilon())
        sum = 0; // all that is left is rounding: 0.1 + 0.2 - 0.3
    return std::isfinite(sum) ? exactOr(makeNumber(sum, areIntegers), call) : nullptr;
}

// v^T is a row. No list has a matrix for its power, so T means that also while it is one.
bool isTransposed(ExprObject const* power)
{
    if (power->length() != 2 || !keepsExact() || !power->part(1)->isList())
        return false;
    const ExprRef letter = MakeSymbolExpr("T");
    return power->part(2) == letter.get() ||
           (isMatrix(power->part(2)) && power->part(2) == ValueOfName(letter.get()));
}

ExprRef raise(ExprObject const* call, EvaluationData&)
{
    if (isTransposed(call))
        return isMatrix(call->part(1)) ? Evaluate(MakeFunctionExpr("Transpose", ExprRef(call->part(1))).get())
                                       : MakeListExpr(ExprRef(call->part(1)));
    if (std::ranges::any_of(ArgumentsOf(call), isMatrix, &ExprRef::get))
        return nullptr; // the power of a matrix, or to one
    if (call->length() != 2 || !areKnownNumbers(call))
        return calculateOthers(call);
    const double base = call->partReal(1), exponent = call->partReal(2);
    const double value = base == std::numbers::e ? std::exp(exponent) : std::pow(base, exponent);
    const bool isDefined = std::isfinite(value) && (base == 0 ? exponent > 0 : !isTooSmall(value));
    const bool isWhole = areKnownIntegers(call) && value == std::trunc(value) && (base == 0 || value != 0);
    return isDefined ? exactOr(makeNumber(value, isWhole), call) : nullptr;
}

// The 3 of a/3, which is read as a 3^-1. Null for any other factor.
ExprObject const* divisorIn(ExprObject const* factor)
{
    const bool isDivisor = factor->isCallOf(Symbol::Power, 2) && factor->part(2)->isMachineInteger() &&
                           factor->partInteger(2) == -1;
    return isDivisor ? factor->part(1) : nullptr;
}

// Of a list entry by entry, but a matrix has an inverse.
ExprRef reciprocal(ExprRef const& divisor)
{
    if (!divisor->isList() || isMatrix(divisor.get()))
        return MakeFunctionExpr(Symbol::Power, divisor, MakeIntegerExpr(-1));
    std::vector<ExprRef> entries = ArgumentsOf(divisor.get());
    for (ExprRef& entry : entries)
        entry = MakeFunctionExpr(Symbol::Power, entry, MakeIntegerExpr(-1));
    return MakeListExpr(std::span(entries));
}

// A v/v divides what A v is, entry by entry. Null where that is not known.
ExprRef divideEntries(std::span<ExprRef const> dividends, ExprRef const& divisor,
                      std::span<ExprRef const> others)
{
    const ExprRef dividend = WithExactValues(MakeFunctionExpr(Symbol::Times, dividends).get());
    if (!dividend->isList())
        return nullptr;
    if (isMatrix(dividend.get())) {
        Kernel::running().report("General", "matrix",
                                 Told("A matrix can't be divided by a list, but each of its rows: "
                                      "table(r/{1, 2}, r, {{3, 4}, {5, 6}})."));
        throw NoValueSignal();
    }
    std::vector<ExprRef> factors = {dividend, reciprocal(divisor)};
    factors.insert(factors.end(), others.begin(), others.end());
    return Evaluate(MakeFunctionExpr(Symbol::Times, std::span(factors)).get());
}

// A quotient of integers that is whole is an integer too, so divisors are kept apart to the end.
ExprRef multiply(ExprObject const* call, EvaluationData& data)
{
    double dividend = 1, divisor = 1;
    bool areNumbers = true, areIntegers = true, isZero = false;
    std::vector<ExprRef> factors = ArgumentsOf(call);
    for (ExprRef& factor : factors) {
        ExprObject const* const below = divisorIn(factor.get());
        const ExprRef value = EvaluateInFrontEnd(below ? below : factor.get(), data);
        const std::span before(factors.data(), &factor);
        if (below && value->isList() && keepsExact() && !isMatrix(value.get()) &&
            std::ranges::any_of(before, HoldsMatrix))
            if (ExprRef quotient =
                    divideEntries(before, value, std::span(factors).subspan(before.size() + 1)))
                return quotient;
        factor = below ? reciprocal(value) : value;
        areNumbers = areNumbers && isKnownNumber(value.get());
        areIntegers = areIntegers && isKnownInteger(value.get());
        isZero = isZero || value->realValue() == 0;
        (below ? divisor : dividend) *= value->realValue();
    }
    const double quotient = dividend / divisor;
    const bool isWhole =
        areIntegers && quotient == std::trunc(quotient) && std::abs(dividend) <= largestExact;
    const bool staysExact = keepsExact() && areIntegers && !isWhole;
    const bool hasDigits = isZero || !(isTooSmall(dividend) || isTooSmall(quotient));
    if (areNumbers && std::isfinite(quotient) && hasDigits && !staysExact)
        return makeNumber(quotient, areIntegers && quotient == std::trunc(quotient));
    const ExprRef product = MakeFunctionExpr(Symbol::Times, std::span(factors));
    const bool isOfMatrices = !areNumbers && std::ranges::count_if(factors, isMatrix, &ExprRef::get) > 0 &&
                              std::ranges::count_if(factors, &ExprObject::isList, &ExprRef::get) > 1;
    ExprRef value = areNumbers || isOfMatrices ? nullptr : calculateOthers(product.get());
    return value ? value : product;
}

constexpr double lostDigits = 4 * std::numeric_limits<double>::epsilon();

// Steps lie at whole and half numbers, where lost digits would decide: 100*0.29 is a little less than 29, and
// 60*(4.1 - 4) has lost some more.
double argumentOfSteps(double value)
{
    constexpr double lostInDifferences = 1e-12;
    const double step = std::nearbyint(2 * value) / 2;
    return std::abs(value - step) <= lostDigits * std::abs(value) + lostInDifferences ? step : value;
}

template <double (*function)(double)>
double applySteps(double value)
{
    return function(argumentOfSteps(value));
}

double modulo(double a, double b)
{
    if (a == std::trunc(a) && b == std::trunc(b)) // which have all of theirs
        return a - b * std::floor(a / b);
    const double rest = a - b * std::floor(argumentOfSteps(a / b));
    return std::abs(rest) <= lostDigits * std::abs(a) ? 0 : rest;
}

// What remains hangs on the last digits, which larger numbers have lost.
ExprRef mod(ExprObject const* call, EvaluationData&)
{
    if (call->length() != 2 || !areKnownNumbers(call) || call->partReal(2) == 0 ||
        std::abs(call->partReal(1)) > largestExact)
        return nullptr;
    return makeNumber(modulo(call->partReal(1), call->partReal(2)), areKnownIntegers(call));
}

double signOf(double number)
{
    return double((number > 0) - (number < 0));
}

template <double (*function)(double), bool givesInteger>
ExprRef applyToNumber(ExprObject const* call, EvaluationData&)
{
    if (call->length() != 1 || !areKnownNumbers(call) || !std::isfinite(call->partReal(1)))
        return nullptr;
    return makeNumber(function(call->partReal(1)), givesInteger || areKnownIntegers(call));
}

// Of what holds constants, such as 30 Degree. They are only so exact: Sin[Pi] is 0.
template <double (*function)(double)>
ExprRef applyToConstants(ExprObject const* argument)
{
    if (keepsExact() && !isInexact(argument))
        return nullptr;
    constexpr double exact = 1e15;
    const ExprRef known = EvaluateConstants(argument);
    const double value =
        known->isNumber() ? std::round(function(known->realValue()) * exact) / exact : std::nan("");
    return std::isfinite(value) ? makeNumber(value, value == std::trunc(value)) : nullptr;
}

double tangent(double angle)
{
    constexpr double pole = 1e15;
    const double value = std::tan(angle);
    return std::abs(value) < pole ? value : std::nan("");
}

// sec x = 1/cos x
template <double (*function)(double)>
double reciprocal(double value)
{
    return 1 / function(value);
}

// arcsec x = arccos 1/x
template <double (*function)(double)>
double ofReciprocal(double value)
{
    return function(1 / value);
}

double factorial(double value)
{
    return std::tgamma(value + 1);
}

double unitStep(double value)
{
    return value >= 0;
}

// Whole where the argument and the value are.
template <double (*function)(double)>
ExprRef applyFunction(ExprObject const* call, EvaluationData&)
{
    if (call->length() != 1)
        return nullptr;
    if (!areKnownNumbers(call))
        return applyToConstants<function>(call->part(1));
    const double argument = call->partReal(1), value = function(argument);
    if (!std::isfinite(value) || (argument != 0 && isTooSmall(value)) ||
        (keepsExact() && areKnownIntegers(call)))
        return nullptr;
    return makeNumber(value, areKnownIntegers(call) && value == std::trunc(value));
}

// Log[x], or Log[base, x].
ExprRef logarithm(ExprObject const* call, EvaluationData& data)
{
    if (call->length() != 2 || !areKnownNumbers(call))
        return applyFunction<std::log>(call, data);
    const double base = call->partReal(1), value = call->partReal(2);
    if (keepsExact() && areKnownIntegers(call))
        return nullptr;
    const double power = base == 10 ? std::log10(value) : std::log(value) / std::log(base);
    return std::isfinite(power) ? makeNumber(power, areKnownIntegers(call) && power == std::trunc(power))
                                : nullptr;
}

// The angle at which a point is seen.
template <int yPart, int xPart>
ExprRef angleOfPoint(ExprObject const* call, EvaluationData&)
{
    if (call->length() != 2 || !areKnownNumbers(call))
        return nullptr;
    const double x = call->partReal(xPart), y = call->partReal(yPart);
    const bool isDecimal = !keepsExact() || !areKnownIntegers(call);
    return isDecimal && (x != 0 || y != 0) ? MakeRealExpr(std::atan2(y, x)) : nullptr;
}

// ArcTan[t], or ArcTan[x, y].
ExprRef arcTangent(ExprObject const* call, EvaluationData& data)
{
    return call->length() == 2 ? angleOfPoint<2, 1>(call, data) : applyFunction<std::atan>(call, data);
}

// Of whole orders, and of all others where both numbers are positive. As in solutions of differential
// equations.
template <double (*ofWhole)(int, double), double (*ofAny)(double, double)>
double besselFunction(double order, double x)
{
    if (order == std::trunc(order) && std::abs(order) < 1e6)
        return ofWhole(int(order), x);
    return order >= 0 && x >= 0 ? ofAny(order, x) : std::nan("");
}

// I(-n, x) is I(n, x), and I(n, -x) is -I(n, x) where n is odd.
double growingBessel(int order, double x)
{
    const double value = std::cyl_bessel_i(std::abs(order), std::abs(x));
    return x < 0 && order % 2 != 0 ? -value : value;
}

double fallingBessel(int order, double x)
{
    return x > 0 ? std::cyl_bessel_k(std::abs(order), x) : std::nan("");
}

// n over k, between whole numbers by the gamma function.
double binomial(double n, double k)
{
    if (n == std::trunc(n) && n >= k && (k < 0 || k > n - k))
        k = n - k;
    constexpr double longestProduct = 1000;
    if (k != std::trunc(k) || k > longestProduct) {
        const double quotient = std::tgamma(n + 1) / std::tgamma(k + 1) / std::tgamma(n - k + 1);
        if (std::isnormal(quotient))
            return quotient;
        int signs = 1;
        const auto logGamma = [&](double x) {
            int sign = 1;
            const double value = lgamma_r(x, &sign);
            signs *= sign;
            return value;
        };
        const double power = logGamma(n + 1) - logGamma(k + 1) - logGamma(n - k + 1);
        return signs * std::exp(power);
    }
    double value = k >= 0;
    for (double i = 1; i <= k; ++i)
        value = value * (n - k + i) / i;
    return value;
}

// BesselJ[n, x] and Binomial[n, k]
template <double (*function)(double, double)>
ExprRef applyToPair(ExprObject const* call, EvaluationData&)
{
    if (call->length() != 2 || !areKnownNumbers(call) || (keepsExact() && areKnownIntegers(call)))
        return nullptr;
    const double value = function(call->partReal(1), call->partReal(2));
    return std::isfinite(value) ? MakeRealExpr(value) : nullptr;
}

// Those in lists, too, as in v/3, but for the names above columns and empty fields. False where there is no
// list.
bool addEntries(ExprObject const* values, std::vector<ExprRef>& entries)
{
    bool hasLists = false;
    for (ExprRef value : values->isList() ? MeasuredValues(values) : ArgumentsOf(values)) {
        if (value->contains(BuiltinSymbol(Symbol::List)))
            value = WithListWorkedOut(value.get());
        hasLists = hasLists || value->isList();
        if (value->isList())
            addEntries(value.get(), entries);
        else
            entries.push_back(std::move(value));
    }
    return hasLists;
}

template <bool wantsLargest>
ExprRef extreme(ExprObject const* call, EvaluationData&)
{
    std::vector<ExprRef> entries;
    const bool hasLists = addEntries(call, entries);
    if (hasLists && call->length() > 1)
        Kernel::running().report("General", "each",
                                 Told("This is one value for all. Table[{1}[a, 0], {a, x}] has one for each "
                                      "a in the list x.",
                                      {call->head()->text()}));
    if (entries.empty())
        return nullptr;
    if (!std::ranges::all_of(entries, isKnownNumber, &ExprRef::get))
        return hasLists ? Evaluate(MakeFunctionExpr(call->head(), std::span(entries)).get()) : nullptr;
    const auto valueOf = [](ExprRef const& entry) { return entry->realValue(); };
    return wantsLargest ? std::ranges::max(entries, {}, valueOf) : std::ranges::min(entries, {}, valueOf);
}

ExprRef asReal(ExprObject const* value)
{
    if (value->isNumber())
        return MakeRealExpr(value->realValue());
    return value->isList() ? ExprMapParts(value, asReal) : ExprRef(value);
}

// With this many digits, which are shown, and an exponent where they don't reach the point or begin far
// behind it.
ExprRef withDigits(ExprObject const* value, int digits)
{
    if (value->isList())
        return ExprMapParts(value, [digits](ExprObject const* part) { return withDigits(part, digits); });
    if (!value->fitsMachineNumber() || value->realValue() == 0 || !std::isfinite(value->realValue()))
        return value;
    constexpr int mostZeros = 6;
    const auto write = [value](std::chars_format format, int decimals) {
        char buffer[64];
        const auto [end, error] =
            std::to_chars(std::begin(buffer), std::end(buffer), value->realValue(), format, decimals);
        return std::string(buffer, std::size_t(end - buffer));
    };
    std::string number = write(std::chars_format::scientific, digits - 1);
    const std::size_t sign = number.find('e');
    const int exponent = std::stoi(number.substr(sign + 1));
    const bool hasExponent = exponent >= digits || exponent < -mostZeros;
    number = hasExponent ? number.substr(0, sign) : write(std::chars_format::fixed, digits - 1 - exponent);
    if (number.find('.') == number.npos)
        number += '.';
    number += '`' + std::to_string(digits);
    if (hasExponent)
        number += "*^" + std::to_string(exponent);
    return MakeNumberExpr(number);
}

template <EvaluatorFunction function>
ExprRef entryByEntry(ExprObject const* call, EvaluationData& data)
{
    for (int i = 1; i <= call->length(); ++i)
        if (call->part(i)->isList())
            return calculateKnownEntries(call);
    return function(call, data);
}

// What comes out where the last bits of all doubles differ, by more than rounding changes them: else both of
// two tries may take the same neighbour.
ExprRef withOtherBits(ExprObject const* formula, std::minstd_rand& random)
{
    ExprRef value(formula);
    if (formula->isCall())
        value = WithDecimals(
            ExprMapParts(formula, [&](ExprObject const* part) { return withOtherBits(part, random); }).get());
    else if (formula->isSymbol())
        value = EvaluateConstants(formula);
    if (!value->isNumber() || isKnownInteger(value.get()))
        return value;
    const double error = std::uniform_real_distribution(-1., 1.)(random) * noise;
    return MakeRealExpr(value->realValue() * (1 + error));
}

// Whether doubles leave few right digits, as of log(1 + 10^-20), or where nearly equal numbers are taken from
// each other.
bool losesDigits(ExprObject const* formula)
{
    constexpr double mostDifference = 1e-8;
    if (formula->isList())
        return std::ranges::any_of(ArgumentsOf(formula), losesDigits, &ExprRef::get);
    if (!formula->isCall())
        return false;
    std::minstd_rand random;
    const double value = withOtherBits(formula, random)->realValue();
    const double other = withOtherBits(formula, random)->realValue();
    return !(std::abs(value - other) < mostDifference * std::abs(value));
}

// N[x], or N[x, digits]. The algebra calculates with as many digits as it takes for those to be right.
ExprRef numericValue(ExprObject const* call, EvaluationData&)
{
    constexpr int mostDigits = 16; // of doubles
    const bool hasDigits =
        call->length() == 2 && call->part(2)->isMachineInteger() && call->partInteger(2) > 0;
    if (call->length() != 1 && !hasDigits)
        return nullptr;
    if (keepsExact() && (hasDigits ? !call->part(1)->isMachineReal() : losesDigits(call->part(1))))
        return WithExactValues(call);
    if (!keepsExact() && hasDigits && call->partInteger(2) > mostDigits)
        return nullptr;
    const ExprRef value =
        asReal((keepsExact() ? WithDecimals(call->part(1)) : EvaluateConstants(call->part(1))).get());
    if (keepsExact() && !value->isNumber())
        return nullptr;
    return hasDigits ? withDigits(value.get(), std::min(call->partInteger(2), mostDigits)) : value;
}

// Whether every neighbour passes.
template <class Test>
ExprRef compareNeighbours(ExprObject const* call, Test passes)
{
    for (int i = 1; i < call->length(); ++i)
        if (!passes(call->part(i), call->part(i + 1)))
            return Symbol::False;
    return Symbol::True;
}

bool isInteger(ExprObject const* value)
{
    return value->isMachineInteger() || value->kind() == ExprKind::BigInteger;
}

// Exact numbers may be nearer to each other than decimals show: 2^60 and 2^60 + 1, e^-1000 and 0.
double signOfDifference(ExprObject const* a, ExprObject const* b)
{
    const ExprRef negative = MakeFunctionExpr(Symbol::Times, MakeIntegerExpr(-1), b);
    try {
        const ExprRef value =
            WithExactValues(MakeFunctionExpr("Sign", MakeFunctionExpr(Symbol::Plus, a, negative)).get());
        return value->isNumber() ? value->realValue() : 0;
    } catch (NoValueSignal) {
        return 0;
    }
}

// The last bits of a calculated number say nothing: 0.1 + 0.2 is 0.3.
double difference(ExprObject const* a, ExprObject const* b, double first, double second)
{
    const double result = first - second;
    if (a == b || (isInteger(a) && isInteger(b) && result != 0) ||
        std::abs(result) > noise * std::max(std::abs(first), std::abs(second)))
        return result;
    return keepsExact() && !a->isMachineReal() && !b->isMachineReal() ? signOfDifference(a, b) : 0;
}

// 1/2 < 2/3 is decided by their decimals.
ExprRef inDecimals(ExprObject const* value)
{
    return keepsExact() ? WithDecimals(value) : ExprRef(value);
}

template <class Relation>
ExprRef compareNumbers(ExprObject const* call, EvaluationData&)
{
    const ExprRef decimals = ExprMapParts(call, inDecimals);
    const std::vector<ExprRef> numbers = ArgumentsOf(decimals.get());
    if (numbers.empty() || !std::ranges::all_of(numbers, &ExprObject::fitsMachineNumber, &ExprRef::get))
        return nullptr;
    for (int i = 1; i < call->length(); ++i)
        if (!Relation()(difference(call->part(i), call->part(i + 1), decimals->part(i)->realValue(),
                                   decimals->part(i + 1)->realValue()),
                        0.))
            return Symbol::False;
    return Symbol::True;
}

bool isPlainValue(ExprObject const* value)
{
    return value->isString() || value->fitsMachineNumber() || value == BuiltinSymbol(Symbol::True) ||
           value == BuiltinSymbol(Symbol::False);
}

// Empty where it depends on what symbols stand for.
std::optional<bool> areEqual(ExprObject const* a, ExprObject const* b)
{
    const bool areLongIntegers = a->kind() == ExprKind::BigInteger && b->kind() == ExprKind::BigInteger;
    if (a == b || areLongIntegers)
        return a == b;
    if (!a->isList() || !b->isList()) {
        const ExprRef first = inDecimals(a), second = inDecimals(b);
        if (first->fitsMachineNumber() && second->fitsMachineNumber())
            return difference(a, b, first->realValue(), second->realValue()) == 0;
        if (isPlainValue(first.get()) && isPlainValue(second.get()))
            return first == second;
        if (first->isList() && second->isList())
            return areEqual(first.get(), second.get());
        return first == second ? std::optional(true) : std::nullopt;
    }
    if (a->length() != b->length()) {
        const bool mayFit = // x in A x = b may stand for a list
            a->length() > 0 && b->length() > 0 && (FindUnsetSymbol(a) || FindUnsetSymbol(b));
        return mayFit ? std::nullopt : std::optional(false);
    }
    const std::vector<ExprRef> ofA = ArgumentsOf(a), ofB = ArgumentsOf(b);
    std::optional<bool> result = true;
    for (std::size_t i = 0; i < ofA.size() && result != false; ++i)
        if (const std::optional<bool> isSame = areEqual(ofA[i].get(), ofB[i].get()); isSame != true)
            result = isSame;
    return result;
}

template <bool wantsEqual>
ExprRef compareValues(ExprObject const* call, EvaluationData&)
{
    bool isKnown = call->length() > 0;
    for (int i = 1; i < call->length(); ++i) {
        const std::optional<bool> isSame = areEqual(call->part(i), call->part(i + 1));
        if (isSame == !wantsEqual)
            return Symbol::False;
        isKnown = isKnown && isSame;
    }
    return isKnown ? ExprRef(Symbol::True) : nullptr;
}

template <class Relation>
ExprRef compareExpressions(ExprObject const* call, EvaluationData&)
{
    WaitForParametersIn(call);
    return compareNeighbours(call, Relation());
}

// There is no 4 in 7/4.
bool holds(ExprObject const* value, ExprRef const& part)
{
    if (!value->isCall() || ExprRef(value) == part)
        return value->contains(part.get());
    return !IsFraction(value) && (holds(value->head(), part) ||
                                  std::ranges::any_of(ArgumentsOf(value), [&part](ExprRef const& inner) {
                                      return holds(inner.get(), part);
                                  }));
}

ExprRef isFree(ExprObject const* call, EvaluationData&)
{
    if (call->length() != 2)
        return nullptr;
    WaitForParametersIn(call);
    return holds(call->part(1), ExprRef(call->part(2))) ? Symbol::False : Symbol::True;
}

// Of a matrix, too, this is a power of E.
ExprRef raiseE(ExprObject const* call, EvaluationData& data)
{
    return call->length() == 1 && isMatrix(call->part(1)) ? nullptr
                                                          : entryByEntry<applyFunction<std::exp>>(call, data);
}

// Columns with names above them are no vectors.
bool isMeasured(ExprObject const* value)
{
    return value->isList() && HeadingCount(value) > 0;
}

// |x|, the length of a vector, and the determinant of a matrix.
ExprRef evaluateBars(ExprObject const* call, EvaluationData&)
{
    if (call->length() != 1)
        return nullptr;
    ExprObject const* const value = call->part(1);
    const bool isSingle = !value->isList() || isMeasured(value),
               hasColumns = isTable(value) && value->part(1)->length() > 1;
    char const* const function = hasColumns ? "Det" : isSingle ? "Abs" : "Norm";
    Kernel::running().takesLength |= !hasColumns && !isSingle;
    return Evaluate(MakeFunctionExpr(function, ExprRef(value)).get());
}

// a × b and a · b, which the algebra tells from a b where they are vectors.
ExprRef multiplyBySign(ExprObject const* call, EvaluationData&)
{
    const std::vector<ExprRef> factors = ArgumentsOf(call);
    const auto mayBeList = [](ExprRef const& factor) { return factor->isList() || isOpen(factor.get()); };
    return std::ranges::any_of(factors, mayBeList) && std::ranges::none_of(factors, isMeasured, &ExprRef::get)
               ? nullptr
               : Evaluate(MakeFunctionExpr(Symbol::Times, std::span(factors)).get());
}

constexpr FunctionRow rows[] = {
    {"Plus", add},
    {"Times", multiply, true},
    {"Power", raise},
    {"Mod", entryByEntry<mod>},
    {"BracketingBar", evaluateBars},
    {"DotOperator", multiplyBySign},
    {"Multiplication", multiplyBySign},
    {"Abs", entryByEntry<applyToNumber<std::fabs, false>>},
    {"Round", entryByEntry<applyToNumber<applySteps<std::round>, true>>},
    {"Floor", entryByEntry<applyToNumber<applySteps<std::floor>, true>>},
    {"Ceiling", entryByEntry<applyToNumber<applySteps<std::ceil>, true>>},
    {"Sign", entryByEntry<applyToNumber<signOf, true>>},
    {"Sqrt", entryByEntry<applyFunction<std::sqrt>>},
    {"Exp", raiseE},
    {"Log", entryByEntry<logarithm>},
    {"Log10", entryByEntry<applyFunction<std::log10>>},
    {"Log2", entryByEntry<applyFunction<std::log2>>},
    {"Sin", entryByEntry<applyFunction<std::sin>>},
    {"Cos", entryByEntry<applyFunction<std::cos>>},
    {"Tan", entryByEntry<applyFunction<tangent>>},
    {"ArcSin", entryByEntry<applyFunction<std::asin>>},
    {"ArcCos", entryByEntry<applyFunction<std::acos>>},
    {"ArcTan", entryByEntry<arcTangent>},
    {"ArcTan2", entryByEntry<angleOfPoint<1, 2>>},
    {"ArcCot", entryByEntry<applyFunction<ofReciprocal<std::atan>>>},
    {"ArcSec", entryByEntry<applyFunction<ofReciprocal<std::acos>>>},
    {"ArcCsc", entryByEntry<applyFunction<ofReciprocal<std::asin>>>},
    {"Cot", entryByEntry<applyFunction<reciprocal<std::tan>>>},
    {"Sec", entryByEntry<applyFunction<reciprocal<std::cos>>>},
    {"Csc", entryByEntry<applyFunction<reciprocal<std::sin>>>},
    {"Sinh", entryByEntry<applyFunction<std::sinh>>},
    {"Cosh", entryByEntry<applyFunction<std::cosh>>},
    {"Tanh", entryByEntry<applyFunction<std::tanh>>},
    {"ArcSinh", entryByEntry<applyFunction<std::asinh>>},
    {"ArcCosh", entryByEntry<applyFunction<std::acosh>>},
    {"ArcTanh", entryByEntry<applyFunction<std::atanh>>},
    {"ArcCoth", entryByEntry<applyFunction<ofReciprocal<std::atanh>>>},
    {"Coth", entryByEntry<applyFunction<reciprocal<std::tanh>>>},
    {"Sech", entryByEntry<applyFunction<reciprocal<std::cosh>>>},
    {"Csch", entryByEntry<applyFunction<reciprocal<std::sinh>>>},
    {"Erf", entryByEntry<applyFunction<std::erf>>},
    {"Erfc", entryByEntry<applyFunction<std::erfc>>},
    {"Erfi", entryByEntry<applyFunction<ImaginaryErrorFunction>>},
    {"InverseErf", entryByEntry<applyFunction<InverseErrorFunction>>},
    {"SinIntegral", entryByEntry<applyFunction<SineIntegral>>},
    {"CosIntegral", entryByEntry<applyFunction<CosineIntegral>>},
    {"FresnelS", entryByEntry<applyFunction<FresnelSine>>},
    {"FresnelC", entryByEntry<applyFunction<FresnelCosine>>},
    {"ExpIntegralEi", entryByEntry<applyFunction<std::expint>>},
    {"LogIntegral", entryByEntry<applyFunction<LogarithmicIntegral>>},
    {"EllipticK", entryByEntry<applyFunction<EllipticK>>},
    {"EllipticE", entryByEntry<applyFunction<EllipticE>>},
    {"EllipticF", entryByEntry<applyToPair<EllipticF>>},
    {"ProductLog", entryByEntry<applyFunction<ProductLogarithm>>},
    {"Zeta", entryByEntry<applyFunction<std::riemann_zeta>>},
    {"Gamma", entryByEntry<applyFunction<std::tgamma>>},
    {"Factorial", entryByEntry<applyFunction<factorial>>},
    {"UnitStep", entryByEntry<applyFunction<unitStep>>},
    {"Binomial", entryByEntry<applyToPair<binomial>>},
    {"BesselI", entryByEntry<applyToPair<besselFunction<growingBessel, std::cyl_bessel_i>>>},
    {"BesselJ", entryByEntry<applyToPair<besselFunction<jn, std::cyl_bessel_j>>>},
    {"BesselK", entryByEntry<applyToPair<besselFunction<fallingBessel, std::cyl_bessel_k>>>},
    {"BesselY", entryByEntry<applyToPair<besselFunction<yn, std::cyl_neumann>>>},
    {"Min", extreme<false>},
    {"Max", extreme<true>},
    {"N", numericValue},
    {"Equal", compareValues<true>},
    {"Unequal", compareValues<false>},
    {"Less", compareNumbers<std::less<>>},
    {"LessEqual", compareNumbers<std::less_equal<>>},
    {"Greater", compareNumbers<std::greater<>>},
    {"GreaterEqual", compareNumbers<std::greater_equal<>>},
};
// They look at how values are written.
constexpr FunctionRow rowsOfLooks[] = {
    {"SameQ", compareExpressions<std::equal_to<>>},
    {"UnsameQ", compareExpressions<std::not_equal_to<>>},
    {"FreeQ", isFree},
};

// The numbers of a product, before all else in it. Quotients of integers stay as they are.
ExprRef productOf(std::vector<ExprRef> const& factors)
{
    double dividend = 1, divisor = 1;
    bool areIntegers = true;
    std::vector<ExprRef> others;
    const auto take = [&](double& product, ExprObject const* number) {
        product *= number->realValue();
        areIntegers = areIntegers && isKnownInteger(number);
    };
    for (ExprRef const& factor : factors)
        if (isKnownNumber(factor.get()))
            take(dividend, factor.get());
        else if (ExprObject const* const below = divisorIn(factor.get()); below && isKnownNumber(below))
            take(divisor, below);
        else
            others.push_back(factor);
    const double quotient = dividend / divisor;
    if (divisor == 0 || !std::isfinite(quotient))
        return nullptr;
    const bool isQuotient = areIntegers && quotient != std::trunc(quotient);
    if (const double number = isQuotient ? dividend : quotient; number != 1 || others.empty())
        others.insert(others.begin(), makeNumber(number, areIntegers));
    if (isQuotient)
        others.push_back(
            MakeFunctionExpr(Symbol::Power, makeNumber(divisor, areIntegers), MakeIntegerExpr(-1)));
    return others.size() == 1 ? others[0] : MakeFunctionExpr(Symbol::Times, std::span(others));
}

}

ExprRef GatherNumbers(ExprObject const* value)
{
    const bool isFormula = value->isCallOf(Symbol::List) || value->isCallOf(Symbol::Plus) ||
                           value->isCallOf(Symbol::Times) || value->isCallOf(Symbol::Power);
    if (!isFormula)
        return value;
    const ExprRef gathered = ExprMapParts(value, GatherNumbers);
    if (!gathered->isCallOf(Symbol::Times))
        return gathered;
    std::vector<ExprRef> factors;
    for (ExprRef const& factor : ArgumentsOf(gathered.get()))
        if (factor->isCallOf(Symbol::Times))
            std::ranges::copy(ArgumentsOf(factor.get()), std::back_inserter(factors));
        else
            factors.push_back(factor);
    const ExprRef product = productOf(factors);
    return product ? product : gathered;
}

void RegisterNumberFunctions()
{
    RegisterFunctions(rows);
    RegisterFunctions(rowsOfLooks, Numbers::ExactInLists);
}
