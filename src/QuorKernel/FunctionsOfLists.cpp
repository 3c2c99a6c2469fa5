#include "QuorKernel/FunctionsOfLists.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "QuorKernel/AlgebraFunctions.h"
#include "QuorKernel/Differentials.h"
#include "QuorKernel/ExactValues.h"
#include "QuorKernel/Functions.h"
#include "QuorKernel/IndexedLetters.h"
#include "QuorKernel/Kernel.h"
#include "QuorKernel/Remarks.h"
#include "QuorKernel/WrittenForm.h"

#include <algorithm>
#include <span>

namespace {

// Whether a list of so many numbers stands in it.
bool holdsNumbers(ExprRef const& part, int count)
{
    if (!part->isCall() || (part->isListOf(count) && LettersIn(part.get()).empty()))
        return part->isListOf(count);
    return std::ranges::any_of(ArgumentsOf(part.get()),
                               [count](ExprRef const& inner) { return holdsNumbers(inner, count); });
}

// Null where an entry has no value either.
ExprRef valuesForEntries(FunctionOfLists const& function)
{
    const auto list = std::ranges::find_if(function.arguments, &ExprObject::isList, &ExprRef::get);
    const int count = (*list)->length();
    const auto hasOtherLength = [count](ExprRef const& given) {
        return given->isList() && given->length() != count;
    };
    if (std::ranges::any_of(function.arguments, hasOtherLength))
        return nullptr;
    HeldReports reports(Kernel::running());
    std::vector<ExprRef> values;
    try {
        for (int i = 1; i <= count; ++i) {
            std::vector<ExprRef> entries = function.arguments;
            for (ExprRef& given : entries)
                if (given->isList())
                    given = given->part(i);
            values.push_back(Evaluate(MakeFunctionExpr(function.name, std::span(entries)).get()));
            if (HoldsList(values.back()))
                values.back() = WithExactValues(values.back().get());
            const bool mayBelongToEntries = HoldsList(values.back()) && holdsNumbers(function.formula, count);
            if (mayBelongToEntries || RemarkOn(values.back().get())) // as on Length[8]
                return nullptr;
        }
    } catch (NoValueSignal) {
        return nullptr;
    }
    reports.tell();
    return MakeListExpr(std::span(values));
}

// As sum(mod(n, k), k, 1, n) does, while n is {6, 7}. Up to the length of a list it counts once. The ends of
// a function in it are about what that is given.
bool countsUpToList(ExprObject const* formula)
{
    if (formula->isCallOf(Symbol::Function))
        return false;
    const auto isList = [](ExprRef const& end) {
        return HoldsList(end) && WithListWorkedOut(end.get())->isList();
    };
    for (int i = 1; HasArguments(formula) && i <= formula->length(); ++i) {
        ExprObject const* const part = formula->part(i);
        const bool hasEnds = IsRange(formula, i) && part->length() > 2; // unlike {k, {6, 7}}
        if ((hasEnds && std::ranges::any_of(ArgumentsOf(part), isList)) || countsUpToList(part))
            return true;
    }
    return false;
}

// Whether it is an f'(t) where f holds t, too.
bool derivesWhatIsGiven(ExprObject const* formula)
{
    if (!HasArguments(formula))
        return false;
    ExprObject const *const derived = FunctionBehind(formula), *const given = formula->part(1);
    return (derived != formula->head() && given->isList() && derived->contains(given)) ||
           std::ranges::any_of(ArgumentsOf(formula), derivesWhatIsGiven, &ExprRef::get);
}

// Whether an equation is solved that holds no list by itself. With one, z /. solve(3 z - a = k a, z) would be
// about all of its entries together.
bool solvesForNumber(ExprObject const* formula)
{
    if (!HasArguments(formula))
        return false;
    const std::vector<ExprRef> parts = ArgumentsOf(formula);
    const std::vector<ExprRef> equations =
        Solves(formula) ? ItemsOf(parts.front().get()) : std::vector<ExprRef>();
    return (!equations.empty() && std::ranges::none_of(equations, HoldsList)) ||
           std::ranges::any_of(parts, solvesForNumber, &ExprRef::get);
}

}

bool IsForNumbers(ExprRef const& function, std::vector<ExprRef> const& arguments)
{
    if (!function->isCallOf(Symbol::Function, 1))
        return false;
    const ExprRef formula = WithConstantsPutIn(BodyFor(function, arguments).get());
    const bool hasOne = std::ranges::count_if(arguments, HoldsList) == 1; // or vectors
    return (hasOne && solvesForNumber(function->part(1))) || countsUpToList(formula.get()) ||
           derivesWhatIsGiven(formula.get());
}

ExprRef ValueForLists(FunctionOfLists const& function, std::function<ExprRef()> const& valueOfWhole)
{
    const bool isForEach = Kernel::running().values.needsStart(function.name) ||
                           IsForNumbers(function.formula, function.arguments);
    if (ExprRef values = isForEach ? valuesForEntries(function) : nullptr)
        return values;
    HeldReports reasons(Kernel::running());
    try {
        const ExprRef value = valueOfWhole();
        reasons.tell();
        return value;
    } catch (NoValueSignal) {
        reasons.end();
        const auto isToCome = [](ExprRef const& given) { // and may be a list itself
            return IsAmong(given, Kernel::running().values.parameters);
        };
        const bool awaitsList = std::ranges::any_of(function.arguments, isToCome);
        if (ExprRef values = isForEach || awaitsList ? nullptr : valuesForEntries(function))
            return values;
        reasons.tell();
        throw;
    }
}
