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

static ExprRef withFormulasOf(std::span<ExprRef const> letters, std::span<ExprRef const> toCome,
                              ExprObject const* part)
{
    if (!part->isCall())
        return part;
    const std::vector<ExprRef> about = LettersOfCall(part);
    const auto isAbout = [&about](ExprRef const& letter) { return IsAmong(letter, about); };
    const auto waitsFor = [&](ExprRef const& letter) {
        return !isAbout(letter) && ContainsLetter(part, letter.get());
    };
    if (std::ranges::any_of(letters, isAbout) && std::ranges::none_of(toCome, waitsFor)) {
        const HeldReports silent(Kernel::running());
        try {
            return WithExactValues(Evaluate(part).get());
        } catch (NoValueSignal) {
        }
    }
    return ExprMapParts(part,
                        [=](ExprObject const* inner) { return withFormulasOf(letters, toCome, inner); });
}

ExprRef AsWritten(ExprObject const* part, std::span<ExprRef const> letters, std::span<ExprRef const> toCome)
{
    const OpenSymbols open(Kernel::running().values.open, letters);
    return withFormulasOf(letters, toCome, WithValuesOfLetters(part).get());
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
