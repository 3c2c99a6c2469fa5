// Stores C++ values into slots of option values, written as the option writes them.
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Options/EvaluationContext.h"
#include "Options/Values/OptionConversion.h"

bool SetCacheFromDoubleRect(EvaluationContext& context, OptionValueRef& slot, NMenuCommand option, double a,
                            double b, double c, double d)
{
    const auto part = [option](double value) { return RealOrKeywordExpr(option, value); };
    const ExprRef rect = MakeListExpr(MakeListExpr(part(a), part(b)), MakeListExpr(part(c), part(d)));
    return SetCacheFromFullForm(context, slot, option, rect.get());
}

bool SetCacheFromString(EvaluationContext& context, OptionValueRef& slot, NMenuCommand option,
                        char const* value)
{
    int code;
    const ExprRef expression = !value                                         ? ExprRef(Symbol::None)
                               : CommandValueFromKeyword(option, value, code) ? MakeSymbolExpr(value)
                                                                              : MakeStringExpr(value);
    return SetCacheFromFullForm(context, slot, option, expression.get());
}
