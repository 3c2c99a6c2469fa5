#include "QuorKernel/Differentials.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "QuorKernel/AlgebraFunctions.h"
#include "QuorKernel/IndexedLetters.h"
#include "QuorKernel/Kernel.h"
#include "QuorKernel/SchoolNotation.h"

#include <algorithm>
#include <iterator>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace {

// Whether it is a name that may stand for an unknown function: y, and y₁.
bool isUnknown(ExprObject const* formula)
{
    const ExprRef name = VariableNamed(formula);
    SymbolValues const& values = Kernel::running().values;
    return name && (IsAmong(name, values.open) || !ValueOfName(formula));
}

// The x of dx, and x₁ of dx₁; null for any other name.
ExprRef letterOf(ExprObject const* differential)
{
    if (!VariableNamed(differential))
        return nullptr;
    if (!differential->isSymbol()) {
        std::vector<ExprRef> parts = ArgumentsOf(differential);
        parts.front() = letterOf(parts.front().get());
        return parts.front() ? MakeFunctionExpr(differential->head(), std::span(parts)) : nullptr;
    }
    std::string name = differential->text();
    const std::size_t sign = name.rfind('`') + 1;
    if (name.size() < sign + 2 || name[sign] != 'd')
        return nullptr;
    return MakeSymbolExpr(name.erase(sign, 1));
}

// The y of dy, and the f(x) of df(x), unless they have values. In dy(x), which calls a letter, y is none.
ExprRef functionOf(ExprObject const* differential)
{
    if (differential->isCall() && !VariableNamed(differential)) {
        const ExprRef function = functionOf(differential->head());
        const std::vector<ExprRef> given = ArgumentsOf(differential);
        return function ? MakeFunctionExpr(function, std::span(given)) : nullptr;
    }
    auto const& calls = Kernel::running().writtenCalls;
    const auto call = calls.find(NameAsTyped(differential));
    const bool isCalled = call != calls.end() && call->second;
    return isUnknown(differential) && !isCalled ? letterOf(differential) : nullptr;
}

// The d of d(x²)/dx. Where both d and dx have values, it is a factor.
bool isSign(ExprObject const* factor, ExprObject const* differential)
{
    const std::string_view name = factor->isSymbol() ? factor->text() : "";
    return name.substr(name.rfind('`') + 1) == "d" && !(ValueOfName(factor) && ValueOfName(differential));
}

// What is divided by: dx, or dx² as a second one. Null for any other factor.
struct Divisor
{
    ExprObject const* differential = nullptr;
    int order = 0;
};
Divisor divisorIn(ExprObject const* factor)
{
    const auto isPower = [](ExprObject const* part) {
        return part->isCallOf(Symbol::Power, 2) && part->part(2)->isMachineInteger();
    };
    if (!isPower(factor) || factor->partInteger(2) >= 0)
        return {};
    ExprObject const* const base = factor->part(1);
    return isPower(base) ? Divisor{base->part(1), -factor->partInteger(2) * base->partInteger(2)}
                         : Divisor{base, -factor->partInteger(2)};
}

bool isDivisor(ExprObject const* factor)
{
    ExprObject const* const differential = divisorIn(factor).differential;
    return differential && letterOf(differential);
}

bool holdsDivisor(ExprObject const* part)
{
    if (!part->isCall())
        return false;
    for (int i = 1; i <= part->length(); ++i)
        if (holdsDivisor(part->part(i)))
            return true;
    return isDivisor(part);
}

// Whether it stands anywhere but among factors, as in slope(dy, dx) = dy/dx and f(x + dx). The new value of
// dz = dz/dx dx + dz/dy dy holds no old one.
bool isLetterIn(ExprObject const* part, ExprObject const* name)
{
    if (!part->isCall())
        return false;
    if (part->isCallOf(Symbol::Set, 2) && part->part(1) == name && ContainsLetter(part->part(2), name))
        return isLetterIn(part->part(2), name);
    const bool isProduct = part->isCallOf(Symbol::Times) || part->isCallOf(Symbol::Power);
    for (int i = 1; i <= part->length(); ++i)
        if ((part->part(i) == name && !isProduct) || isLetterIn(part->part(i), name))
            return true;
    return false;
}

// What an input says of a name before it goes on, as in y = x^2; dy/dx. Of f(x) = x^2 the call is f(x), which
// has no formula here.
struct Said
{
    ExprRef name, call, formula;
};

// By its values, too. Those that were looked at hold no such letter.
bool dependsOn(ExprObject const* letter, ExprObject const* formula, std::span<Said const> said,
               std::vector<ExprRef>& seen)
{
    if (formula == letter)
        return true;
    if (const ExprRef name = VariableNamed(formula)) {
        if (name == letter || IsAmong(name, seen))
            return name == letter;
        seen.push_back(name);
        if (std::ranges::any_of(said, [&](Said const& each) {
                return each.name == name &&
                       (!each.formula || dependsOn(letter, each.formula.get(), said, seen));
            }))
            return true;
        const SymbolValues::Value value = Kernel::running().values.get(name.get());
        return value.expression && !value.isData &&
               (value.isFunction() || dependsOn(letter, value.expression.get(), said, seen));
    }
    if (!formula->isCall() || IsAmong(letter, LettersCountedBy(formula)))
        return false;
    const std::vector<ExprRef> parts = ArgumentsOf(formula);
    if (std::ranges::any_of(parts,
                            [&](ExprRef const& part) { return dependsOn(letter, part.get(), said, seen); }))
        return true;
    // f(x) depends on the a of f(x) = a x², too.
    const ExprRef function = ValueOfName(FunctionBehind(formula));
    if (!function || IsAmong(function, seen))
        return false;
    seen.push_back(function);
    return dependsOn(letter, function.get(), said, seen);
}

void addFactors(ExprObject const* product, std::vector<ExprRef>& factors)
{
    for (ExprRef const& factor : ArgumentsOf(product))
        if (factor->isCallOf(Symbol::Times))
            addFactors(factor.get(), factors);
        else
            factors.push_back(factor);
}

ExprRef productOf(std::span<ExprRef const> factors)
{
    return factors.size() == 1 ? factors.front() : MakeFunctionExpr(Symbol::Times, factors);
}

class Derivatives
{
public:
    explicit Derivatives(ExprObject const* whole) : input(whole) {}

    // These letters depend on each other.
    ExprRef in(ExprObject const* part, std::vector<ExprRef> const& dependent = {})
    {
        if (!part->isCall())
            return part;
        const std::vector<ExprRef> letters = part->hasHead("DSolve") ? LettersOfCall(part) : dependent;
        OpenSymbols given(Kernel::running().values.open);
        if (part->isCallOf(Symbol::Set, 2))
            given.add(part->part(1));
        const ExprRef changed = ExprMapParts(part, [&](ExprObject const* inner) {
            ExprRef now = in(inner, letters);
            if (part->isCallOf(Symbol::CompoundExpression) && now->isCallOf(Symbol::Set, 2))
                noteSaid(now->part(1), now->part(2));
            return now;
        });
        if (!changed->isCallOf(Symbol::Times))
            return changed;
        std::vector<ExprRef> factors;
        addFactors(changed.get(), factors);
        bool isAny = false;
        for (std::size_t i = factors.size(); i-- > 0;)
            if (i < factors.size() && isDivisor(factors[i].get()))
                isAny |= derive(factors, i, letters);
        return isAny ? productOf(factors) : changed;
    }

private:
    void noteSaid(ExprRef const& target, ExprRef const& formula)
    {
        const ExprRef name = VariableNamed(target.get());
        said.push_back(name ? Said{name, name, formula} : Said{target->head(), target, nullptr});
    }

    // Puts a derivative in the place of its factors, where they are one.
    bool derive(std::vector<ExprRef>& factors, std::size_t below, std::vector<ExprRef> const& dependent) const
    {
        const Divisor divisor = divisorIn(factors[below].get());
        const ExprRef letter = letterOf(divisor.differential), order = MakeIntegerExpr(divisor.order);
        const auto depends = [&](ExprRef const& formula) {
            const bool isSought = IsAmong(letter, dependent) && ContainsAnyLetter(formula.get(), dependent);
            std::vector<ExprRef> seen;
            return isSought || dependsOn(letter.get(), formula.get(), said, seen);
        };
        if (isLetterIn(input, divisor.differential) ||
            Kernel::running().values.get(letter.get()).isFunction())
            return false;
        const auto line = factors.begin() + std::ptrdiff_t(below);
        const auto above = std::find_if(factors.begin(), factors.end(), [&](ExprRef const& factor) {
            const ExprRef function = divisor.order == 1 ? functionOf(factor.get()) : nullptr;
            // After x = 3 and v = 2 x, dv = dv/dx dx finds that v holds no x.
            const bool isNew = function && IsAmong(factor, Kernel::running().values.open) &&
                               ValueOfName(function.get()) && ValueOfName(letter.get());
            return function && (isNew || depends(function)) && !isLetterIn(input, factor.get());
        });
        if (above != factors.end()) { // dy/dx
            const ExprRef function = functionOf(above->get());
            const auto known = std::ranges::find(said, VariableNamed(function.get()), &Said::name);
            const bool isOfLetter =
                known != said.end() && (known->formula || IsAmong(letter, ArgumentsOf(known->call.get())));
            *above = isOfLetter ? MakeFunctionExpr("D", known->call, MakeListExpr(letter, order))
                                : DerivativeBy(letter.get(), order, function);
            factors.erase(line);
            return true;
        }
        const auto sign =
            std::find_if(std::reverse_iterator(line), factors.rend(), [&](ExprRef const& factor) {
                const bool isRaised = factor->isCallOf(Symbol::Power, 2) && factor->part(2) == order.get();
                return isSign(isRaised ? factor->part(1) : factor.get(), divisor.differential);
            });
        if (sign == factors.rend())
            return false;
        // d(x² + x)/dx, or d/dx and all that stands behind it
        const auto begin = sign.base() == line ? line + 1 : sign.base(),
                   end = sign.base() == line ? factors.end() : line;
        if (begin == end)
            return false;
        const ExprRef function = productOf(std::span(begin, end));
        // d²y/dx², also where d is a diameter. For dy/dx, the names say it.
        if (!(divisor.order > 1 && isUnknown(function.get())) && !depends(function))
            return false;
        *(sign.base() - 1) = DerivativeBy(letter.get(), order, function);
        factors.erase(sign.base(), std::max(end, line + 1));
        return true;
    }

    ExprObject const* input;
    std::vector<Said> said;
};

}

ExprObject const* FunctionBehind(ExprObject const* call)
{
    ExprObject const* const head = call->head();
    return !head->isAtom() && head->head()->isCallOf("Derivative") && head->length() == 1 ? head->part(1)
                                                                                          : head;
}

bool DependsOn(ExprObject const* letter, ExprObject const* formula)
{
    std::vector<ExprRef> seen;
    return dependsOn(letter, formula, {}, seen);
}

ExprRef DerivativeBy(ExprObject const* letter, ExprRef const& order, ExprRef const& function)
{
    if (const ExprRef name = VariableNamed(function.get()); name && function != letter) {
        const SymbolValues::Value value = Kernel::running().values.get(name.get());
        std::vector<ExprRef> letters, orders;
        if (value.parameters > 1) // after f(x, y) = x^2 y, f is f(x, y)
            for (ExprRef const& pattern : ArgumentsOf(value.definition->part(2)))
                letters.emplace_back(pattern->part(1));
        if (IsAmong(letter, letters))
            return MakeFunctionExpr("D", MakeFunctionExpr(function, std::span(letters)),
                                    MakeListExpr(letter, order));
        letters = {letter};
        if (TypedInput const* const typed = Kernel::running().typedInput; typed && !value.expression)
            letters.insert(letters.end(), typed->derivedBy.begin(), typed->derivedBy.end());
        std::ranges::sort(letters, {}, [](ExprRef const& each) { return NameAsTyped(each.get()); });
        letters.erase(std::unique(letters.begin(), letters.end()), letters.end());
        for (ExprRef const& each : letters)
            orders.push_back(each == letter ? order : MakeIntegerExpr(0));
        if (!value.expression || value.isFunction())
            return MakeFunctionExpr(
                MakeFunctionExpr(MakeFunctionExpr("Derivative", std::span(orders)), function),
                std::span(letters));
    }
    return MakeFunctionExpr("D", function, MakeListExpr(letter, order));
}

ExprRef WithDerivatives(ExprRef const& input)
{
    return Kernel::running().algebra.isInstalled() && holdsDivisor(input.get())
               ? Derivatives(input.get()).in(input.get())
               : input;
}
