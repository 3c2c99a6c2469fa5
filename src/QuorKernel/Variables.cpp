#include "QuorKernel/Variables.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "QuorKernel/Functions.h"
#include "QuorKernel/IndexedLetters.h"
#include "QuorKernel/Kernel.h"
#include "QuorKernel/NamedValues.h"
#include "QuorKernel/Sentences.h"

#include <algorithm>
#include <span>
#include <vector>

namespace {

// What stands in a value may have got values of its own since. The variable itself stays as it is: what
// x = x + 1 has stored before x had a value would never come to an end.
ExprRef valueNow(ExprObject const* symbol, ExprObject const* form, SymbolValues::Value const& value)
{
    if (value.isData || value.isDelayed)
        return value.isData ? ExprRef(form) : Evaluate(form);
    OpenSymbols entered(Kernel::running().values.entered);
    entered.add(symbol);
    return Evaluate(form);
}

// Whether lists come in, with what a function is given or for other letters in it.
bool hasLists(FormForLists const& form, std::vector<ExprRef> const& arguments)
{
    const auto isTaken = [&form](ExprRef const& given) { return given && form.takes(given.get()); };
    const auto valueOf = [](ExprRef const& letter) {
        return Kernel::running().values.get(letter.get()).expression;
    };
    return std::ranges::any_of(arguments, isTaken) ||
           std::ranges::any_of(ArgumentsOf(form.letters.get()), isTaken, valueOf);
}

// The letter that a function works with beside its parameters, where that stands in what is given. Null for
// none.
ExprRef innerLetterIn(std::vector<ExprRef> const& arguments, SymbolValues::Value const& function)
{
    for (ExprRef const& letter :
         function.written ? ArgumentsOf(function.innerLetters.get()) : std::vector<ExprRef>())
        if (std::ranges::any_of(arguments, [&](ExprRef const& argument) {
                return ContainsLetter(argument.get(), letter.get());
            }))
            return letter;
    return nullptr;
}

// A symbol's value, or what its value makes of a call of it.
ExprRef getValue(ExprObject const* request, EvaluationData&)
{
    if (IsConstantOfSolution(request))
        return nullptr;
    Kernel& kernel = Kernel::running();
    kernel.step();
    ExprObject const* const symbol = request->isSymbol() ? request : request->head();
    const SymbolValues::Value stored = kernel.values.read(symbol);
    for (std::vector<ExprRef> const* symbols : {&kernel.values.open, &kernel.values.entered})
        if (std::ranges::find(*symbols, ExprRef(symbol)) != symbols->end())
            return nullptr;
    if (!stored.expression)
        return request->isSymbol() ? MakeNamedValue(symbol->text()) : nullptr;
    if (!request->isSymbol() && stored.parameters > 0 && stored.parameters != request->length())
        return nullptr;
    std::vector<ExprRef> arguments = ArgumentsOf(request);
    const ExprRef innerLetter = innerLetterIn(arguments, stored);
    if (innerLetter)
        kernel.report(
            "General", "letter",
            Told("The formula of {1} works with {2}, too. What is given stands in it as it is written.",
                 {NameAsTyped(symbol), NameAsTyped(innerLetter.get())}));
    const bool isForLists =
        stored.forLists.formula && (kernel.values.takesAsWritten || hasLists(stored.forLists, arguments));
    kernel.values.wasShortened |= stored.forLists.formula && !isForLists;
    ExprObject const* const form = (isForLists ? stored.forLists.formula : stored.expression).get();
    const ExprRef value = innerLetter ? stored.written : valueNow(symbol, form, stored);
    if (request->isSymbol())
        return value;
    try {
        return Evaluate(MakeFunctionExpr(value, std::span(arguments)).get());
    } catch (ReturnSignal const& signal) {
        return signal.value;
    }
}

constexpr FrontEndValueHandler variable{getValue, nullptr};

}

FrontEndValueHandler const* Variables::valueHandler(ExprObject const* symbol) const
{
    const bool hasMeaning = SymbolClass(symbol) != ExprSymbolClass::None || IsFunctionName(symbol->text());
    return hasMeaning && !Kernel::running().values.get(symbol).expression ? nullptr : &variable;
}
