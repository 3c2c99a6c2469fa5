#include "QuorKernel/Variables.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "QuorKernel/Functions.h"
#include "QuorKernel/Kernel.h"
#include "QuorKernel/NamedValues.h"

#include <span>

namespace {

// A symbol's value, or what its value makes of a call of it.
ExprRef getValue(ExprObject const* request, FullFormEvaluationData&)
{
    Kernel& kernel = Kernel::running();
    kernel.step();
    ExprObject const* const symbol = request->isSymbol() ? request : request->head();
    const auto [expression, isDelayed] = kernel.values.read(symbol);
    if (!expression)
        return request->isSymbol() ? MakeNamedValue(symbol->text()) : nullptr;
    const ExprRef value = isDelayed ? Evaluate(expression.get()) : expression;
    if (request->isSymbol())
        return value;
    std::vector<ExprRef> arguments = ArgumentsOf(request);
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
