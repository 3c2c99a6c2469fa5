// Stores C++ values into slots of option values, written as the option writes them.
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Options/CommandNumbers.h"
#include "Options/EvaluationContext.h"
#include "Options/Values/OptionConversion.h"

namespace {

ExprRef booleanExpr(bool value)
{
    return value ? Symbol::True : Symbol::False;
}

}

bool SetCacheFromBool(EvaluationContext& context, OptionValueRef& slot, NMenuCommand option, bool value)
{
    return SetCacheFromFullForm(context, slot, option, booleanExpr(value).get());
}

bool SetCacheFromInt(EvaluationContext& context, OptionValueRef& slot, NMenuCommand option, int value)
{
    const ExprRef expression = CommandValueClass(option) == OptionClass::BitSet
                                   ? KeywordSetExpr(option, std::uint32_t(value))
                                   : NumberOrKeywordExpr(option, value);
    return SetCacheFromFullForm(context, slot, option, expression.get());
}

bool SetCacheFromFixCoord(EvaluationContext& context, OptionValueRef& slot, NMenuCommand option,
                          FixCoord value)
{
    return SetCacheFromFullForm(context, slot, option, SixteenthsOrKeywordExpr(option, value).get());
}

bool SetCacheFromDouble(EvaluationContext& context, OptionValueRef& slot, NMenuCommand option, double value)
{
    return SetCacheFromFullForm(context, slot, option, RealOrKeywordExpr(option, value).get());
}

bool SetCacheFromDoublePair(EvaluationContext& context, OptionValueRef& slot, NMenuCommand option, double a,
                            double b)
{
    return SetCacheFromFullForm(context, slot, option, MakeListExpr({a, b}).get());
}

bool SetCacheFromDoublePairWithKeywords(EvaluationContext& context, OptionValueRef& slot, NMenuCommand option,
                                        double a, double b)
{
    const ExprRef pair = MakeListExpr(RealOrKeywordExpr(option, a), RealOrKeywordExpr(option, b));
    return SetCacheFromFullForm(context, slot, option, pair.get());
}

bool SetCacheFromDoubleTriple(EvaluationContext& context, OptionValueRef& slot, NMenuCommand option, double a,
                              double b, double c)
{
    return SetCacheFromFullForm(context, slot, option,
                                (c == 0 ? MakeListExpr({a, b}) : MakeListExpr({a, b, c})).get());
}

bool SetCacheFromDoubles(EvaluationContext& context, OptionValueRef& slot, NMenuCommand option,
                         std::span<double const> values)
{
    return SetCacheFromFullForm(context, slot, option, MakeListExpr(values).get());
}

bool SetCacheFromDoubleRect(EvaluationContext& context, OptionValueRef& slot, NMenuCommand option, double a,
                            double b, double c, double d)
{
    const auto part = [option](double value) { return RealOrKeywordExpr(option, value); };
    const ExprRef rect = MakeListExpr(MakeListExpr(part(a), part(b)), MakeListExpr(part(c), part(d)));
    return SetCacheFromFullForm(context, slot, option, rect.get());
}

bool SetCacheFromRect(EvaluationContext& context, OptionValueRef& slot, NMenuCommand option,
                      NRect const& value)
{
    return SetCacheFromDoubleRect(context, slot, option, FixCoordToPoints(value.left),
                                  FixCoordToPoints(value.right), FixCoordToPoints(value.bottom),
                                  FixCoordToPoints(value.top));
}

bool SetCacheFromMarginRect(EvaluationContext& context, OptionValueRef& slot, NMenuCommand option,
                            NRect const& value)
{
    const auto part = [option](int side) { return SixteenthsOrKeywordExpr(option, side); };
    const ExprRef rect = MakeListExpr(MakeListExpr(part(value.left), part(value.right)),
                                      MakeListExpr(part(value.bottom), part(value.top)));
    return SetCacheFromFullForm(context, slot, option, rect.get());
}

bool SetCacheFromSizeTriple(EvaluationContext& context, OptionValueRef& slot, NMenuCommand option,
                            double width, double descent, double ascent)
{
    const ExprRef size = MakeListExpr(MakeRealExpr(width), MakeListExpr({descent, ascent}));
    return SetCacheFromFullForm(context, slot, option, size.get());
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

bool SetCacheFromTypedColor(EvaluationContext& context, OptionValueRef& slot, NMenuCommand option,
                            TypedColor const& value)
{
    return SetCacheFromFullForm(context, slot, option, TypedColorToFullForm(value).get());
}

bool SetCacheFromFloatIterator(EvaluationContext& context, OptionValueRef& slot, NMenuCommand option,
                               double minimum, double maximum, double step)
{
    const ExprRef from = NumberOrKeywordExpr(option, minimum), to = NumberOrKeywordExpr(option, maximum);
    const ExprRef range =
        step == 0 ? MakeListExpr(from, to) : MakeListExpr(from, to, NumberOrKeywordExpr(option, step));
    return SetCacheFromFullForm(context, slot, option, range.get());
}

bool SetBooleanPairOption(EvaluationContext& context, OptionValueRef& slot, NMenuCommand option, bool a,
                          bool b)
{
    return SetCacheFromFullForm(context, slot, option, MakeListExpr(booleanExpr(a), booleanExpr(b)).get());
}

bool SetBooleanTripleOption(EvaluationContext& context, OptionValueRef& slot, NMenuCommand option, bool a,
                            bool b, bool c)
{
    const ExprRef flags = MakeListExpr(booleanExpr(a), booleanExpr(b), booleanExpr(c));
    return SetCacheFromFullForm(context, slot, option, flags.get());
}

bool SetCacheFromAppearance(EvaluationContext& context, OptionValueRef& slot, NMenuCommand option,
                            AppearanceValue const& value)
{
    constexpr int normalState = 1;
    const ExprRef size = NumberOrKeywordExpr(NMenuCommand::mcAppearanceSizeDummy, value.size);
    const ExprRef appearance = NumberOrKeywordExpr(option, value.appearance);
    const ExprRef state = NumberOrKeywordExpr(NMenuCommand::mcAppearanceStateDummy, value.state);
    const ExprRef words =
        value.state == normalState ? MakeListExpr(size, appearance) : MakeListExpr(size, appearance, state);
    return SetCacheFromFullForm(context, slot, option, words.get());
}

bool SetCacheFromNumberOrKeywordPair(EvaluationContext& context, OptionValueRef& slot, NMenuCommand option,
                                     double first, double second)
{
    constexpr double baseline = 14;
    const auto part = [option](double value) {
        ExprRef expression = RealOrKeywordExpr(option, value);
        return expression->isNumber() ? MakeFunctionExpr(Symbol::Scaled, expression) : expression;
    };
    const ExprRef position = second == baseline ? part(first) : MakeRuleExpr(part(first), part(second));
    return SetCacheFromFullForm(context, slot, option, position.get());
}
