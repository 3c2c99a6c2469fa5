#include "Controls/CodePerKernel.h"

#include "Boxes/EvaluationServices.h"
#include "Expressions/BuiltinSymbols.h"
#include "Options/EvaluationContext.h"

bool IsGivenCode(ExprObject const* code)
{
    return code && code != BuiltinSymbol(Symbol::None) && code != BuiltinSymbol(Symbol::Null) &&
           !(code->isList() && code->length() == 0);
}

void CodePerKernel::run(EvaluationContext& context, ExprObject const* code, bool isAwaited)
{
    if (doneIn == 0 || !IsGivenCode(code) || GetEvaluationServices().isCopy(context.notebook()))
        return;
    const auto kernelNow = [&] { return GetEvaluationServices().kernelNumberAt(context); };
    if (doneIn && (*doneIn == kernelNow() || kernelNow() == 0))
        return;
    constexpr int synchronous = 1, inBackground = 2;
    OptionEvaluation settings;
    settings.updateMode = isAwaited ? synchronous : inBackground;
    settings.withoutDependencies = true; // nothing that it reads makes it run again
    bool isConstant = true;
    // Who has not got it yet, or may not run it, gives it back.
    if (EvaluateForOption(context, code, settings, &isConstant) != code || isConstant)
        doneIn = kernelNow();
}
