#include "QuorKernel/WrittenForm.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "QuorKernel/AlgebraFunctions.h"
#include "QuorKernel/ExactValues.h"
#include "QuorKernel/Functions.h"
#include "QuorKernel/IndexedLetters.h"
#include "QuorKernel/Kernel.h"
#include "QuorKernel/Remarks.h"
#include "QuorKernel/SchoolNotation.h"
#include "QuorKernel/Variables.h"

#include <algorithm>

std::vector<ExprRef> LettersIn(ExprObject const* formula)
{
    const ExprRef list = IsNameWithIndex(formula) ? ValueOfName(formula->part(1)) : nullptr;
    if (ExprRef letter = list && list->isList() ? nullptr : VariableNamed(formula)) // x_i of x = {1, 2}
        return {std::move(letter)};
    std::vector<ExprRef> letters;
    if (!formula->isCall())
        return letters;
    const std::vector<ExprRef> own = OwnLettersOf(formula),
                               replaced = formula->isCallOf("ReplaceAll", 2)
                                              ? LettersReplacedBy(formula->part(2))
                                              : std::vector<ExprRef>();
    for (int i = formula->isRule() && IsName(formula->part(1)) ? 2 : 1; i <= formula->length(); ++i)
        for (ExprRef& letter : LettersIn(formula->part(i)))
            if (!IsAmong(letter, letters) && !IsAmong(letter, own) && !(i == 1 && IsAmong(letter, replaced)))
                letters.push_back(std::move(letter));
    return letters;
}

std::vector<ExprRef> UnsetLetters(ExprObject const* formula)
{
    std::vector<ExprRef> letters = LettersIn(formula);
    std::erase_if(letters, [](ExprRef const& letter) { return !FindUnsetSymbol(letter.get()); });
    return letters;
}

// Those that a call works on, as x in diff(a x, x). A sum that counts from 1 to n works on none.
static std::vector<ExprRef> lettersWorkedOn(ExprObject const* call)
{
    std::vector<ExprRef> letters =
        call->isCallOf("ReplaceAll", 2) ? LettersOfReplacement(call) : LettersOfCall(call);
    for (int i = 2; i <= call->length(); ++i)
        if (IsRange(call, i))
            std::erase(letters, VariableNamed(call->part(i, 1)));
    return letters;
}

bool WorksOnLetters(ExprObject const* call)
{
    return call->isCall() &&
           (call->hasHead("Part") ? WorksOnLetters(call->part(1)) : !lettersWorkedOn(call).empty());
}

// Lists of numbers in sums, products and powers, which get letters: D[{3, 4} z^2, z] is {3, 4} 2 z, where
// each number of a list z meets its own.
static ExprRef withLettersForLists(ExprObject const* formula, std::vector<ExprRef>& letters,
                                   std::vector<ExprRef>& lists)
{
    if (HoldsList(ExprRef(formula)) && LettersIn(formula).empty())
        if (ExprRef list = Evaluate(formula); list->isList() && !HoldsMatrix(list)) {
            letters.push_back(MakeSymbolExpr("list$" + std::to_string(letters.size())));
            lists.push_back(std::move(list));
            return letters.back();
        }
    return !IsCalculation(formula) ? ExprRef(formula) : ExprMapParts(formula, [&](ExprObject const* part) {
        return withLettersForLists(part, letters, lists);
    });
}

ExprRef WithFormulasOfLetters(ExprObject const* part, std::span<ExprRef const> toCome)
{
    if (!part->isCall())
        return part;
    const std::vector<ExprRef> own = lettersWorkedOn(part);
    const auto waitsFor = [&](ExprRef const& letter) {
        return !IsAmong(letter, own) && ContainsLetter(part, letter.get());
    };
    if (!own.empty() && std::ranges::none_of(toCome, waitsFor)) {
        const HeldReports silent(Kernel::running());
        std::vector<ExprRef> letters, lists;
        try {
            const ExprRef call =
                part->hasHead("D") || part->isCallOf("ReplaceAll", 2)
                    ? ExprReplacePart(part, 1, withLettersForLists(part->part(1), letters, lists))
                    : ExprRef(part);
            return ReplaceLetters(WithExactValues(Evaluate(call.get()).get()), letters, lists);
        } catch (NoValueSignal) {
        }
    }
    // What stands in solve(f(x) = c, x) is about x, whatever value that has.
    const OpenSymbols counters(Kernel::running().values.counters, LettersCountedBy(part));
    OpenSymbols open(Kernel::running().values.open, OwnLettersOf(part));
    for (ExprRef const& letter : own)
        open.add(letter.get());
    return ExprMapParts(part,
                        [toCome](ExprObject const* inner) { return WithFormulasOfLetters(inner, toCome); });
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
