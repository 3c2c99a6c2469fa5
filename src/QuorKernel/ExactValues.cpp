#include "QuorKernel/ExactValues.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Foundation/Temporarily.h"
#include "QuorKernel/AlgebraFunctions.h"
#include "QuorKernel/Differentials.h"
#include "QuorKernel/DisplayedHeads.h"
#include "QuorKernel/Functions.h"
#include "QuorKernel/IndexedLetters.h"
#include "QuorKernel/Kernel.h"
#include "QuorKernel/NamedValues.h"
#include "QuorKernel/Remarks.h"
#include "QuorKernel/WrittenForm.h"

#include <algorithm>
#include <cctype>
#include <cstring>

namespace {

// f[x] and f'[x] of a function that nobody has defined, and y'. Longer names with a capital are misspelt
// ones.
bool isUnknownFunction(ExprObject const* head)
{
    if (head->isCall())
        return head->hasHead("Derivative") || head->head()->hasHead("Derivative");
    if (!head->isSymbol() || IsFunctionName(head->text()) || IsDisplayedHead(head->text()))
        return false;
    const std::string_view name = head->text();
    return SymbolClass(head) == ExprSymbolClass::None &&
           (name.size() == 1 || !std::isupper(static_cast<unsigned char>(name[0])));
}

bool hasCalculation(ExprObject const* value)
{
    if (!value->isCall())
        return false;
    if (!value->isList() && !value->isRule() && !value->isCallOf(Symbol::Equal))
        return true;
    for (int i = 1; i <= value->length(); ++i)
        if (hasCalculation(value->part(i)))
            return true;
    return false;
}

// 4 Pi/2 in a label is 2 Pi, and a formula stays as it is written.
ExprRef withExactNumbers(ExprObject const* text)
{
    if (text->isList())
        return ExprMapParts(text, withExactNumbers);
    return text->isCall() && IsFormula(text) && WithDecimals(text)->isNumber() ? WithExactValues(text)
                                                                               : ExprRef(text);
}

}

bool IsCalculation(ExprObject const* call)
{
    return call->isCallOf(Symbol::Plus) || call->isCallOf(Symbol::Times) || call->isCallOf(Symbol::Power);
}

bool IsFormula(ExprObject const* value)
{
    if (value->isAtom())
        return !value->isString();
    if (value->isPackedArray() || IsNameWithIndex(value))
        return true;
    if (value->isSparseArray())
        return false;
    ExprObject const* const head = value->head();
    if (head->isSymbol() && IsAlgebraName(head->text()) && !value->isList())
        return true;
    if (!value->isList() && !value->isRule() && !isUnknownFunction(head))
        return false;
    for (int i = 1; i <= value->length(); ++i)
        if (!IsFormula(value->part(i)))
            return false;
    return true;
}

bool AwaitsMatrices(ExprObject const* value)
{
    const bool isCalculation =
        value->isCall() && !value->isList() && !value->isRule() && !value->isCallOf(Symbol::Equal);
    return isCalculation && Kernel::running().algebra.isInstalled() && HoldsMatrix(ExprRef(value)) &&
           IsFormula(value);
}

ExprRef WithExactValues(ExprObject const* value)
{
    Kernel& kernel = Kernel::running();
    if (!kernel.keepsExact || !value->isCall())
        return value;
    if (IsFormula(value)) {
        if (!hasCalculation(value))
            return value;
        const ExprRef exact = kernel.algebra.valueOf(value);
        if (!exact)
            throw NoValueSignal();
        if (!exact->hasHead("Equal") && !exact->hasHead("Unequal"))
            return exact;
        // Now both sides may be the same, whatever value n has outside of f(n) = (n^2 == 0).
        const OpenSymbols open(kernel.values.open, LettersIn(exact.get()));
        return ValueOfAnswer(exact.get());
    }
    const bool isPrimitive = value->head()->isSymbol() && IsPrimitive(value->head()->text());
    if (IsHeldHead(value->head()) || isPrimitive || value->isCallOf(Symbol::Dynamic))
        return value;
    if (IsGraphics(value)) {
        const ExprRef labelled = MapTextsOfGraphics(value, withExactNumbers);
        const Temporarily inDecimals(kernel.keepsExact, false);
        return Evaluate(labelled.get());
    }
    if (FunctionBehind(value) != value->head()) { // f'(if(x < 1, x, 1))
        const ExprRef derived = FunctionDerived(value->head());
        if (!derived->containsSymbolNamed("Derivative"))
            return Evaluate(MakeFunctionExpr(derived, ArgumentsOf(value)).get());
    }
    const ExprRef exact = ExprMapParts(value, WithExactValues);
    const bool isKnownNow = value->hasHead("Piecewise") && (exact->contains(BuiltinSymbol(Symbol::True)) ||
                                                            exact->contains(BuiltinSymbol(Symbol::False)));
    const bool isReplacedNow = value->hasHead("ReplaceAll") && exact != value; // by what solve has found
    return isKnownNow || isReplacedNow ? Evaluate(exact.get()) : exact;        // as T < T
}

bool LooksAtParts(ExprObject const* formula)
{
    constexpr char const* functions[] = {"Abs", "Arg", "Conjugate", "Im", "Norm", "Re"};
    return std::ranges::any_of(functions,
                               [formula](char const* name) { return formula->containsSymbolNamed(name); });
}

ExprRef WithWholePartsWorkedOut(ExprRef const& value)
{
    constexpr char const* functions[] = {"Ceiling", "Floor", "Mod", "Quotient", "Round"};
    const auto isIn = [&value](char const* name) { return value->containsSymbolNamed(name); };
    const bool isWorkedOut =
        Kernel::running().keepsExact && std::ranges::any_of(functions, isIn) && !FindUnsetSymbol(value.get());
    return isWorkedOut ? WithExactValues(value.get()) : value;
}

ExprRef WithValuesForAllNumbers(ExprObject const* value)
{
    // v/norm(v) of known numbers is a list as any other.
    const bool isKept =
        IsFormula(value) && LooksAtParts(value) && LettersOfCall(value).empty() && FindUnsetSymbol(value);
    return isKept ? ExprMapParts(value, WithValuesForAllNumbers) : WithExactValues(value);
}

// What is drawn has none: its plots were worked out already.
static bool hasFormula(ExprObject const* value)
{
    if (!value->isCall() || IsHeldHead(value->head()) || IsGraphics(value))
        return false;
    if (IsFormula(value))
        return hasCalculation(value);
    return std::ranges::any_of(ArgumentsOf(value), hasFormula, &ExprRef::get);
}

ExprRef WithFormulasWorkedOut(ExprRef const& value)
{
    Kernel& kernel = Kernel::running();
    const bool isOpen = AwaitsAlgebra(value.get()); // x /. solve(x^2 = 4, x), also as the values of a table
    if ((!isOpen && !hasFormula(value.get())) || !kernel.algebra.isFree())
        return value;
    const Temporarily exact(kernel.keepsExact, true);
    try {
        return WithExactValues((isOpen ? Evaluate(value.get()) : value).get());
    } catch (NoValueSignal) {
        return value;
    }
}

ExprRef ValueToDraw(ExprObject const* written)
{
    HeldReports reasons(Kernel::running());
    ExprRef value;
    try {
        value = Evaluate(written);
    } catch (NoValueSignal) {
    }
    reasons.end();
    const ExprRef given = value ? value : ExprRef(written), workedOut = WithFormulasWorkedOut(given);
    if (workedOut != given)
        return Evaluate(workedOut.get());
    reasons.tell();
    if (!value)
        throw NoValueSignal();
    return value;
}

ExprRef WithListWorkedOut(ExprObject const* value)
{
    return value->isList() ? ExprRef(value) : WithExactValues(value);
}

ExprRef WithDecimals(ExprObject const* value)
{
    if (value->isSymbol()) // such as Pi
        return EvaluateConstants(value);
    if (!value->isCall())
        return value;
    const ExprRef exact = WithWholePartsWorkedOut(ExprRef(value));
    const Temporarily inDecimals(Kernel::running().keepsExact, false);
    return Evaluate(EvaluateConstants(exact.get()).get());
}
