// Arithmetic on machine numbers beyond sums, products and powers, and comparisons.
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "QuorKernel/Functions.h"
#include "QuorKernel/NamedValues.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>
#include <span>

namespace {

using Data = FullFormEvaluationData;

bool areMachineNumbers(ExprObject const* call)
{
    for (int i = 1; i <= call->length(); ++i)
        if (!call->part(i)->isMachineInteger() && !call->part(i)->isMachineReal())
            return false;
    return call->length() > 0;
}

bool areMachineIntegers(ExprObject const* call)
{
    for (int i = 1; i <= call->length(); ++i)
        if (!call->part(i)->isMachineInteger())
            return false;
    return true;
}

// An integer that does not fit becomes a real.
ExprRef makeNumber(double value, bool isInteger)
{
    const bool fits = value >= std::numeric_limits<int>::min() && value <= std::numeric_limits<int>::max();
    return isInteger && fits ? MakeIntegerExpr(int(value)) : MakeRealExpr(value);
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
    return value->isMachineReal() || (value->isCallOf(Symbol::Power) && value->part(1)->isMachineReal());
}

// Of 2.5 Pi, which one number makes inexact. Null where it is none.
ExprRef calculateConstants(ExprObject const* call)
{
    if (std::ranges::none_of(ArgumentsOf(call), isInexact, &ExprRef::get))
        return nullptr;
    ExprRef value = EvaluateConstants(call);
    return value->isNumber() ? value : nullptr;
}

ExprRef calculateOthers(ExprObject const* call)
{
    ExprRef value = calculateConstants(call);
    return value ? value : calculateEntries(call->head(), ArgumentsOf(call));
}

ExprRef add(ExprObject const* call, Data&)
{
    if (!areMachineNumbers(call))
        return calculateOthers(call);
    double sum = 0;
    for (int i = 1; i <= call->length(); ++i)
        sum += call->partReal(i);
    return makeNumber(sum, areMachineIntegers(call));
}

ExprRef raise(ExprObject const* call, Data&)
{
    if (call->length() != 2 || !areMachineNumbers(call))
        return calculateOthers(call);
    const double base = call->partReal(1), exponent = call->partReal(2), value = std::pow(base, exponent);
    const bool isDefined = std::isfinite(value) && (base != 0 || exponent > 0);
    return isDefined ? makeNumber(value, areMachineIntegers(call) && value == std::trunc(value)) : nullptr;
}

// A quotient of integers that is whole is an integer too, so divisors are kept apart to the end.
ExprRef multiply(ExprObject const* call, Data& data)
{
    double dividend = 1, divisor = 1;
    bool areNumbers = true, areIntegers = true;
    std::vector<ExprRef> factors = ArgumentsOf(call);
    for (ExprRef& factor : factors) {
        const bool isDivisor = factor->isCallOf(Symbol::Power, 2) && factor->part(2)->isMachineInteger() &&
                               factor->partInteger(2) == -1;
        const ExprRef value = EvaluateInFrontEnd(isDivisor ? factor->part(1) : factor.get(), data);
        factor = isDivisor ? MakeFunctionExpr(Symbol::Power, value, factor->part(2)) : value;
        areNumbers = areNumbers && (value->isMachineInteger() || value->isMachineReal());
        areIntegers = areIntegers && value->isMachineInteger();
        (isDivisor ? divisor : dividend) *= value->realValue();
    }
    if (!areNumbers || divisor == 0) {
        const ExprRef product = MakeFunctionExpr(Symbol::Times, std::span(factors));
        ExprRef value = calculateOthers(product.get());
        return value ? value : product;
    }
    const double quotient = dividend / divisor;
    return makeNumber(quotient, areIntegers && quotient == std::trunc(quotient));
}

double modulo(double a, double b)
{
    return a - b * std::floor(a / b);
}

ExprRef mod(ExprObject const* call, Data&)
{
    if (call->length() != 2 || !areMachineNumbers(call) || call->partReal(2) == 0)
        return nullptr;
    return makeNumber(modulo(call->partReal(1), call->partReal(2)), areMachineIntegers(call));
}

double signOf(double number)
{
    return double((number > 0) - (number < 0));
}

template <double (*function)(double), bool givesInteger>
ExprRef applyToNumber(ExprObject const* call, Data&)
{
    if (call->length() != 1 || !areMachineNumbers(call) || !std::isfinite(call->partReal(1)))
        return nullptr;
    return makeNumber(function(call->partReal(1)), givesInteger || areMachineIntegers(call));
}

// Of what holds constants, such as 30 Degree. They are only so exact: Sin[Pi] is 0.
template <double (*function)(double)>
ExprRef applyToConstants(ExprObject const* argument)
{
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

// Whole where the argument and the value are.
template <double (*function)(double)>
ExprRef applyFunction(ExprObject const* call, Data&)
{
    if (call->length() != 1)
        return nullptr;
    if (!areMachineNumbers(call))
        return applyToConstants<function>(call->part(1));
    const double value = function(call->partReal(1));
    if (!std::isfinite(value))
        return nullptr;
    return makeNumber(value, areMachineIntegers(call) && value == std::trunc(value));
}

// Log[x], or Log[base, x].
ExprRef logarithm(ExprObject const* call, Data& data)
{
    if (call->length() != 2 || !areMachineNumbers(call))
        return applyFunction<std::log>(call, data);
    const double base = call->partReal(1), value = call->partReal(2);
    const double power = base == 10 ? std::log10(value) : std::log(value) / std::log(base);
    return std::isfinite(power) ? makeNumber(power, areMachineIntegers(call) && power == std::trunc(power))
                                : nullptr;
}

// Of numbers, or of lists of them.
template <bool wantsLargest>
ExprRef extreme(ExprObject const* call, Data& data)
{
    ExprRef best;
    for (ExprRef part : call->isList() ? MeasuredValues(call) : ArgumentsOf(call)) {
        if (part->isList())
            part = extreme<wantsLargest>(part.get(), data);
        if (!part || !(part->isMachineInteger() || part->isMachineReal()))
            return nullptr;
        const bool isBetter = !best || (wantsLargest ? part->realValue() > best->realValue()
                                                     : part->realValue() < best->realValue());
        if (isBetter)
            best = std::move(part);
    }
    return best;
}

ExprRef asReal(ExprObject const* value)
{
    if (value->isNumber())
        return MakeRealExpr(value->realValue());
    return value->isList() ? ExprMapParts(value, asReal) : ExprRef(value);
}

ExprRef numericValue(ExprObject const* call, Data&)
{
    if (call->length() != 1)
        return nullptr;
    return asReal(EvaluateConstants(call->part(1)).get());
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

template <class Relation>
ExprRef compareNumbers(ExprObject const* call, Data&)
{
    if (!areMachineNumbers(call))
        return nullptr;
    return compareNeighbours(call, [](ExprObject const* a, ExprObject const* b) {
        return Relation()(a->realValue(), b->realValue());
    });
}

bool isPlainValue(ExprObject const* value)
{
    return value->isString() || value->isMachineInteger() || value->isMachineReal() ||
           value == BuiltinSymbol(Symbol::True) || value == BuiltinSymbol(Symbol::False);
}

// Empty where it depends on what symbols stand for.
std::optional<bool> areEqual(ExprObject const* a, ExprObject const* b)
{
    if (isPlainValue(a) && isPlainValue(b))
        return a == b || (a->isNumber() && b->isNumber() && a->realValue() == b->realValue());
    if (a == b || !a->isList() || !b->isList())
        return a == b ? std::optional(true) : std::nullopt;
    if (a->length() != b->length())
        return false;
    const std::vector<ExprRef> ofA = ArgumentsOf(a), ofB = ArgumentsOf(b);
    std::optional<bool> result = true;
    for (std::size_t i = 0; i < ofA.size() && result != false; ++i)
        if (const std::optional<bool> isSame = areEqual(ofA[i].get(), ofB[i].get()); isSame != true)
            result = isSame;
    return result;
}

template <bool wantsEqual>
ExprRef compareValues(ExprObject const* call, Data&)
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
ExprRef compareExpressions(ExprObject const* call, Data&)
{
    return compareNeighbours(call, Relation());
}

ExprRef isFree(ExprObject const* call, Data&)
{
    if (call->length() != 2)
        return nullptr;
    return call->part(1)->contains(call->part(2)) ? Symbol::False : Symbol::True;
}

constexpr FunctionRow rows[] = {
    {"Plus", add},
    {"Times", multiply, true},
    {"Power", raise},
    {"Mod", mod},
    {"Abs", applyToNumber<std::fabs, false>},
    {"Round", applyToNumber<std::nearbyint, true>},
    {"Floor", applyToNumber<std::floor, true>},
    {"Ceiling", applyToNumber<std::ceil, true>},
    {"Sign", applyToNumber<signOf, true>},
    {"Sqrt", applyFunction<std::sqrt>},
    {"Exp", applyFunction<std::exp>},
    {"Log", logarithm},
    {"Log10", applyFunction<std::log10>},
    {"Sin", applyFunction<std::sin>},
    {"Cos", applyFunction<std::cos>},
    {"Tan", applyFunction<tangent>},
    {"Min", extreme<false>},
    {"Max", extreme<true>},
    {"N", numericValue},
    {"Equal", compareValues<true>},
    {"Unequal", compareValues<false>},
    {"Less", compareNumbers<std::less<>>},
    {"LessEqual", compareNumbers<std::less_equal<>>},
    {"Greater", compareNumbers<std::greater<>>},
    {"GreaterEqual", compareNumbers<std::greater_equal<>>},
    {"SameQ", compareExpressions<std::equal_to<>>},
    {"UnsameQ", compareExpressions<std::not_equal_to<>>},
    {"FreeQ", isFree},
};

}

void RegisterNumberFunctions()
{
    RegisterFunctions(rows);
}
