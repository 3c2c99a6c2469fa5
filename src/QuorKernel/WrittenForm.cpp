#include "QuorKernel/WrittenForm.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "QuorKernel/AlgebraFunctions.h"
#include "QuorKernel/ExactValues.h"
#include "QuorKernel/IndexedLetters.h"
#include "QuorKernel/Kernel.h"
#include "QuorKernel/Remarks.h"
#include "QuorKernel/SchoolNotation.h"

#include <algorithm>
#include <span>
#include <utility>

namespace {

// The k of {t, k}, up to which a sum counts, may also be the list that it goes through.
bool endsRange(ExprObject const* formula, ExprRef const& letter)
{
    if (!formula->isCall())
        return false;
    for (int i = 2; i <= formula->length(); ++i)
        if (IsRange(formula, i) && formula->part(i)->isListOf(2) &&
            ContainsLetter(formula->part(i, 2), letter.get()))
            return true;
    return std::ranges::any_of(ArgumentsOf(formula),
                               [&](ExprRef const& part) { return endsRange(part.get(), letter); });
}

// What stands behind the first argument, as x in D[x^2, x], can be no list, but x in {k, 1, Length[2 x]} can.
bool needsNumber(ExprObject const* formula, ExprRef const& letter)
{
    if (!formula->isCall())
        return false;
    const std::vector<ExprRef> parts = ArgumentsOf(formula);
    const auto isAbout = [&letter](ExprRef const& part) {
        return IsFormula(part.get()) && ContainsLetter(part.get(), letter.get());
    };
    return (!LettersOfCall(formula).empty() && std::any_of(parts.begin() + 1, parts.end(), isAbout)) ||
           std::ranges::any_of(parts, [&](ExprRef const& part) { return needsNumber(part.get(), letter); });
}

// In s IdentityMatrix[2] - A it is a number: of a list, each one stands there for itself.
bool isMultipleOfUnitMatrix(ExprObject const* formula, std::span<ExprRef const> letters)
{
    if (!formula->isCall())
        return false;
    const std::vector<ExprRef> parts = ArgumentsOf(formula);
    const auto isUnitMatrix = [](ExprRef const& part) { return part->hasHead("IdentityMatrix"); };
    return (formula->isCallOf(Symbol::Times) && std::ranges::any_of(parts, isUnitMatrix) &&
            ContainsAnyLetter(formula, letters)) ||
           std::ranges::any_of(
               parts, [letters](ExprRef const& part) { return isMultipleOfUnitMatrix(part.get(), letters); });
}

// As in diff(x^3, x), f(x) /. x -> 2 x and table(k x, k, 1, 3), of which the last one alone could do with
// other letters: what is given for x may hold a k.
bool worksWithLetters(ExprObject const* formula)
{
    return formula->isCall() && (formula->isCallOf("ReplaceAll") || !OwnLettersOf(formula).empty() ||
                                 std::ranges::any_of(ArgumentsOf(formula), worksWithLetters, &ExprRef::get));
}

// In lists, too: each number of one that is given has its own.
bool holdsZero(ExprRef const& value)
{
    return value->isList() ? std::ranges::any_of(ArgumentsOf(value.get()), holdsZero)
                           : value->isNumber() && value->realValue() == 0;
}

// What is 0 where a formula has no value: what it divides by or takes the logarithm of, and -n in (n - 1)!.
void addZeros(ExprObject const* value, std::vector<ExprRef>& zeros)
{
    if (!value->isCall())
        return;
    const std::vector<ExprRef> parts = ArgumentsOf(value);
    if (value->isCallOf(Symbol::Power, 2) && !parts[0]->isNumber() && parts[1]->isNumber() &&
        parts[1]->realValue() < 0)
        zeros.push_back(parts[0]);
    else if (value->isCallOf("Log", 1))
        zeros.push_back(parts[0]);
    else if (value->isCallOf("Factorial", 1))
        zeros.push_back(MakeFunctionExpr("Max", MakeIntegerExpr(0),
                                         MakeFunctionExpr(Symbol::Plus, parts[0], MakeIntegerExpr(1))));
    for (ExprRef const& part : parts)
        addZeros(part.get(), zeros);
}

}

std::vector<ExprRef> LettersIn(ExprObject const* formula)
{
    const ExprRef list = IsNameWithIndex(formula) ? ValueOfName(formula->part(1)) : nullptr;
    if (ExprRef letter = list && list->isList() ? nullptr : VariableNamed(formula)) // x_i of x = {1, 2}
        return {std::move(letter)};
    std::vector<ExprRef> letters;
    if (!formula->isCall())
        return letters;
    const std::vector<ExprRef> own = OwnLettersOf(formula);
    for (ExprRef const& part : ArgumentsOf(formula))
        for (ExprRef& letter : LettersIn(part.get()))
            if (!IsAmong(letter, letters) && !IsAmong(letter, own))
                letters.push_back(std::move(letter));
    return letters;
}

std::vector<ExprRef> UnsetLetters(ExprObject const* formula)
{
    std::vector<ExprRef> letters = LettersIn(formula);
    std::erase_if(letters, [](ExprRef const& letter) { return !FindUnsetSymbol(letter.get()); });
    return letters;
}

ExprRef WrittenForm::innerLetterIn(std::span<ExprRef const> given) const
{
    const auto holds = [given](ExprRef const& letter) {
        return std::ranges::any_of(
            given, [&](ExprRef const& part) { return ContainsLetter(part.get(), letter.get()); });
    };
    const auto found = std::ranges::find_if(inner, holds);
    return found != inner.end() ? *found : nullptr;
}

bool HoldsMatrix(ExprRef const& part)
{
    if (!part->isCall())
        return part->isPackedArray() && part->rank() > 1;
    if (part->hasHead("IdentityMatrix") || (part->isList() && part->length() > 0 && part->part(1)->isList()))
        return true;
    return std::ranges::any_of(ArgumentsOf(part.get()), HoldsMatrix);
}

bool HoldsList(ExprRef const& part)
{
    return part->contains(BuiltinSymbol(Symbol::List)) || HoldsMatrix(part);
}

bool WrittenForm::isForListsIn(std::span<ExprRef const> given) const
{
    return !isForNumbers && std::ranges::any_of(given, HoldsList);
}

bool WrittenForm::hasOtherValueFor(std::span<ExprRef const> given) const
{
    const auto isComplex = [](ExprRef const& part) { return part->containsSymbolNamed("I"); };
    return (isForRealNumbers && std::ranges::any_of(given, isComplex)) ||
           (zeros && holdsZero(WithDecimals(MakeFunctionExpr(zeros, given).get())));
}

std::shared_ptr<WrittenForm const> MakeWrittenForm(ExprRef const& formula,
                                                   std::vector<ExprRef> const& letters, ExprRef const& value)
{
    const auto isNumber = [&](ExprRef const& letter) {
        return !endsRange(formula.get(), letter) && needsNumber(formula.get(), letter);
    };
    std::vector<ExprRef> inner = LettersBeside(letters, formula.get()), zeros;
    if (!value || IsCalledIn(formula.get(), MakeSymbolExpr("N"))) // which leaves letters as they are
        zeros.push_back(MakeIntegerExpr(0));                      // all numbers ask the form
    else if (!inner.empty())
        addZeros(value.get(), zeros);
    const std::vector<ExprRef> own = LettersWithin(formula.get());
    const auto isOwn = [&own](ExprRef const& letter) { return IsAmong(letter, own); };
    const bool isForRealNumbers = value && std::ranges::none_of(letters, isOwn) &&
                                  (LooksAtParts(value.get()) || formula->containsSymbolNamed("Limit"));
    if (zeros.empty() && !isForRealNumbers && !letters.empty() && std::ranges::all_of(letters, isNumber))
        return nullptr;
    if (std::ranges::any_of(letters, isNumber)) // what is given for q in sum(q^k, k, 0, n) is none with k
        inner.clear();
    const bool isForNumbers = isMultipleOfUnitMatrix(formula.get(), letters);
    return std::make_shared<WrittenForm const>(
        WrittenForm{formula, UnsetLetters(formula.get()), std::move(inner),
                    !isForNumbers && !worksWithLetters(formula.get()), isForNumbers,
                    zeros.empty() ? nullptr : MakeListExpr(std::span(zeros)), isForRealNumbers});
}
