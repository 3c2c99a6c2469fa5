// Stores C++ values into slots of option values, written as the option writes them.
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Options/EvaluationContext.h"
#include "Options/Values/OptionConversion.h"

bool SetOptionValueFromText(EvaluationContext& context, OptionValueRef& slot, CommandOrOption option,
                            char const* value)
{
    int code;
    const ExprRef expression = !value                                         ? ExprRef(Symbol::None)
                               : CommandValueFromKeyword(option, value, code) ? MakeSymbolExpr(value)
                                                                              : MakeStringExpr(value);
    return SetOptionValue(context, slot, option, expression.get());
}
