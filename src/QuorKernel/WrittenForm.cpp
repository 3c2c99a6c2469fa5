#include "QuorKernel/WrittenForm.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "QuorKernel/Algebra.h"
#include "QuorKernel/IndexedLetters.h"
#include "QuorKernel/Kernel.h"
#include "QuorKernel/Remarks.h"
#include "QuorKernel/SchoolNotation.h"

#include <algorithm>
#include <span>
#include <utility>

namespace {

bool holdsList(ExprRef const& part)
{
    return part->contains(BuiltinSymbol(Symbol::List)) || HoldsMatrix(part);
}

// What stands behind the first argument, as x in D[x^2, x], can be no list.
bool needsNumber(ExprObject const* formula, ExprRef const& letter)
{
    if (!formula->isCall())
        return false;
    const std::vector<ExprRef> parts = ArgumentsOf(formula);
    const auto isAbout = [&letter](ExprRef const& part) { return ContainsLetter(part.get(), letter.get()); };
    return (!LettersOfCall(formula).empty() && std::any_of(parts.begin() + 1, parts.end(), isAbout)) ||
           std::ranges::any_of(parts, [&](ExprRef const& part) { return needsNumber(part.get(), letter); });
}

// Whether a list stands beside the letter, each entry of which has its own where that is one, too. In
// s IdentityMatrix[2] - A it is a number.
bool standsBesideList(ExprObject const* formula, ExprRef const& letter)
{
    if (!formula->isCall())
        return false;
    const std::vector<ExprRef> parts = ArgumentsOf(formula);
    const auto isLetter = [&letter](ExprRef const& part) {
        return !holdsList(part) && ContainsLetter(part.get(), letter.get());
    };
    const bool isProduct = formula->isCallOf(Symbol::Times) || formula->isCallOf(Symbol::Power);
    const auto isList = [isProduct](ExprRef const& part) {
        return holdsList(part) && !(isProduct && HoldsMatrix(part));
    };
    return (!formula->isList() && std::ranges::any_of(parts, isList) &&
            std::ranges::any_of(parts, isLetter)) ||
           std::ranges::any_of(parts,
                               [&](ExprRef const& part) { return standsBesideList(part.get(), letter); });
}

// In lists, too: each number of one that is given has its own.
bool holdsZero(ExprRef const& value)
{
    return value->isList() ? std::ranges::any_of(ArgumentsOf(value.get()), holdsZero)
                           : value->isNumber() && value->realValue() == 0;
}

void addDivisors(ExprObject const* value, std::vector<ExprRef>& divisors)
{
    if (!value->isCall())
        return;
    if (value->isCallOf(Symbol::Power, 2) && value->part(2)->isNumber() && value->part(2)->realValue() < 0)
        divisors.emplace_back(value->part(1));
    for (ExprRef const& part : ArgumentsOf(value))
        addDivisors(part.get(), divisors);
}

// Those that mean something else between vectors, as in m v · v/2.
bool holdsSignForVectors(ExprObject const* formula)
{
    constexpr char const* signs[] = {"BracketingBar", "DotOperator", "EntryNamed", "Multiplication", "Part"};
    return std::ranges::any_of(
        signs, [formula](char const* sign) { return formula->contains(MakeSymbolExpr(sign).get()); });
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

bool WrittenForm::isForListsIn(std::span<ExprRef const> given) const
{
    return std::ranges::any_of(given, isForVectors ? holdsList : HoldsMatrix);
}

bool WrittenForm::hasOtherValueFor(std::span<ExprRef const> given) const
{
    const auto isComplex = [](ExprRef const& part) { return part->containsSymbolNamed("I"); };
    return (isForRealNumbers && std::ranges::any_of(given, isComplex)) ||
           (divisors && holdsZero(WithDecimals(MakeFunctionExpr(divisors, given).get())));
}

std::shared_ptr<WrittenForm const> MakeWrittenForm(ExprRef const& formula,
                                                   std::vector<ExprRef> const& letters, ExprRef const& value)
{
    const auto isNumber = [&](ExprRef const& letter) { return needsNumber(formula.get(), letter); };
    const auto isList = [&](ExprRef const& letter) { return standsBesideList(formula.get(), letter); };
    std::vector<ExprRef> inner = LettersBeside(letters, formula.get()), divisors;
    if (!value || IsCalledIn(formula.get(), MakeSymbolExpr("N"))) // which leaves letters as they are
        divisors.push_back(MakeIntegerExpr(0));                   // all numbers ask the form
    else if (!inner.empty())
        addDivisors(value.get(), divisors);
    const std::vector<ExprRef> own = LettersWithin(formula.get());
    const auto isOwn = [&own](ExprRef const& letter) { return IsAmong(letter, own); };
    const bool isForRealNumbers = value && std::ranges::none_of(letters, isOwn) &&
                                  (LooksAtParts(value.get()) || formula->containsSymbolNamed("Limit"));
    if (divisors.empty() && !isForRealNumbers && !letters.empty() && std::ranges::all_of(letters, isNumber))
        return nullptr;
    if (std::ranges::any_of(letters, isNumber)) // what is given for q in sum(q^k, k, 0, n) is none with k
        inner.clear();
    return std::make_shared<WrittenForm const>(
        WrittenForm{formula, UnsetLetters(formula.get()), std::move(inner),
                    (value && HoldsMatrix(value)) || holdsSignForVectors(formula.get()) ||
                        std::ranges::any_of(letters, isList),
                    divisors.empty() ? nullptr : MakeListExpr(std::span(divisors)), isForRealNumbers});
}
