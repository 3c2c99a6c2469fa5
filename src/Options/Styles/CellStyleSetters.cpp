// Styles with one option changed. What a setter made of a style is remembered by its arguments.
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/ExprMemo.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/Assertions.h"
#include "Foundation/InternedStrings.h"
#include "Options/EvaluationContext.h"
#include "Options/Font.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/StyleEditor.h"
#include "Options/Values/OptionConversion.h"

namespace {

CommandOrOption commandOf(StyleOption option)
{
    return PlaceOfStyleOption(option).command;
}

CellStyle* withExpr(CellStyle* style, StyleOption option, ExprRef const& expression, bool isConstant)
{
    EvaluationContext context;
    OptionValueRequest request;
    request.option = commandOf(option);
    request.kernelAllowed = false;
    const OptionValueRef own = MakeOptionValue(context, expression.get(), request);
    if (!own)
        return style;
    const OptionValueRef value = CombineOptionValues(nullptr, CellStyleOptionValue(style, option), own.get());
    StyleEditor editor(style);
    editor.setValue(option, value.get(), true, isConstant && value->isConstant());
    return editor.finish();
}

ExprRef textExpr(StyleOption option, char const* text)
{
    if (!text)
        return Symbol::None;
    int code;
    return CommandValueFromKeyword(commandOf(option), text, code) ? MakeSymbolExpr(text)
                                                                  : MakeStringExpr(text);
}

template <class Value>
using Setter = CachedQuadrupleMap<CellStyle*, StyleOption, Value, bool, CellStyle*>;

}

CellStyle* SetCellStyleBool(CellStyle* style, StyleOption option, bool value, bool isConstant)
{
    static Setter<bool> results([](CellStyle* style, StyleOption option, bool value, bool isConstant) {
        return withExpr(style, option, value ? Symbol::True : Symbol::False, isConstant);
    });
    return results.lookup(style, option, value, isConstant);
}

CellStyle* SetCellStyleKeywordCode(CellStyle* style, StyleOption option, int code, bool isConstant)
{
    static Setter<int> results([](CellStyle* style, StyleOption option, int code, bool isConstant) {
        return withExpr(style, option, NumberOrKeywordExpr(commandOf(option), code), isConstant);
    });
    return results.lookup(style, option, code, isConstant);
}

CellStyle* SetCellStyleInt(CellStyle* style, StyleOption option, int sixteenths, bool isConstant)
{
    assert(PlaceOfStyleOption(option).valueClass == OptionClass::Integer);
    static Setter<int> results([](CellStyle* style, StyleOption option, int value, bool isConstant) {
        return withExpr(style, option, SixteenthsOrKeywordExpr(commandOf(option), value), isConstant);
    });
    return results.lookup(style, option, sixteenths, isConstant);
}

CellStyle* SetCellStyleDouble(CellStyle* style, StyleOption option, double value, bool isConstant)
{
    static Setter<double> results([](CellStyle* style, StyleOption option, double value, bool isConstant) {
        return withExpr(style, option, RealOrKeywordExpr(commandOf(option), value), isConstant);
    });
    return results.lookup(style, option, value, isConstant);
}

CellStyle* SetCellStyleString(CellStyle* style, StyleOption option, char const* value, bool isConstant)
{
    static Setter<char const*> results(
        [](CellStyle* style, StyleOption option, char const* value, bool isConstant) {
            return withExpr(style, option, textExpr(option, value), isConstant);
        });
    return results.lookup(style, option, InternText(value), isConstant);
}

CellStyle* SetCellStylePoint(CellStyle* style, StyleOption option, Point value, bool isConstant)
{
    static Setter<Point> results([](CellStyle* style, StyleOption option, Point value, bool isConstant) {
        const auto part = [option](int number) { return SixteenthsOrKeywordExpr(commandOf(option), number); };
        return withExpr(style, option, MakeListExpr(part(value.x), part(value.y)), isConstant);
    });
    return results.lookup(style, option, value, isConstant);
}

CellStyle* SetCellStyleRect(CellStyle* style, StyleOption option, Rect const& value, bool isConstant)
{
    static Setter<Rect> results([](CellStyle* style, StyleOption option, Rect value, bool isConstant) {
        const auto part = [option](int number) { return SixteenthsOrKeywordExpr(commandOf(option), number); };
        return withExpr(style, option,
                        MakeListExpr(MakeListExpr(part(value.left), part(value.right)),
                                     MakeListExpr(part(value.bottom), part(value.top))),
                        isConstant);
    });
    return results.lookup(style, option, value, isConstant);
}

CellStyle* SetCellStyleFloatRect(CellStyle* style, StyleOption option, FloatRect const& value,
                                 bool isConstant)
{
    static Setter<FloatRect> results([](CellStyle* style, StyleOption option, FloatRect value,
                                        bool isConstant) {
        const auto part = [option](double number) { return RealOrKeywordExpr(commandOf(option), number); };
        return withExpr(style, option,
                        MakeListExpr(MakeListExpr(part(value.left), part(value.right)),
                                     MakeListExpr(part(value.bottom), part(value.top))),
                        isConstant);
    });
    return results.lookup(style, option, value, isConstant);
}

CellStyle* SetCellStyleGrouping(CellStyle* style, StyleOption option, GroupingValue const& value,
                                bool isConstant)
{
    const ExprRef keyword = NumberOrKeywordExpr(commandOf(option), int(value.rule));
    const bool isWhole = value.number == int(value.number);
    return withExpr(style, option, MakeListExpr(keyword, MakeCoordinateExpr(value.number, isWhole)),
                    isConstant);
}

CellStyle* SetCellStyleExpr(CellStyle* style, StyleOption option, ExprObject const* value, bool isConstant)
{
    static Setter<ExprObject const*> results(
        [](CellStyle* style, StyleOption option, ExprObject const* value, bool isConstant) {
            return withExpr(style, option, value, isConstant);
        });
    return results.lookup(style, option, value, isConstant);
}

CellStyle* SetCellStyleExprUncached(CellStyle* style, StyleOption option, ExprObject const* value,
                                    bool isConstant)
{
    return withExpr(style, option, value, isConstant);
}

CellStyle* SetCellStylePageHeaderValue(CellStyle* style, StyleOption option,
                                       std::span<ExprObject const* const, 6> values, bool isConstant)
{
    const auto item = [values](std::size_t i) {
        return values[i] ? ExprRef(values[i]) : ExprRef(Symbol::None);
    };
    const ExprRef pages =
        MakeListExpr(MakeListExpr(item(0), item(1), item(2)), MakeListExpr(item(3), item(4), item(5)));
    return withExpr(style, option, pages, isConstant);
}

CellStyle* SetCellStyleOptionValue(CellStyle* style, StyleOption option, OptionValue const* value)
{
    StyleEditor editor(style);
    editor.setValue(option, value, true, value->isConstant());
    return editor.finish();
}

CellStyle* SetCellStyleValue(CellStyle* style, StyleOption option, ExprObject const* value, bool isConstant)
{
    return withExpr(style, option, value, isConstant);
}

CellStyle* MarkCellStyleOption(CellStyle* style, StyleOption option, bool isOn)
{
    StyleEditor editor(style);
    editor.setFlag(option, isOn);
    return editor.finish();
}

CellStyle* CellStyleWithFont(CellStyle* style, Font* font)
{
    if (style->font == font)
        return style;
    static CachedPairMap<CellStyle*, Font*, CellStyle*> results([](CellStyle* style, Font* font) {
        StyleEditor editor(style);
        editor.setFont(font);
        return editor.finish();
    });
    return results.lookup(style, font);
}

CellStyle* CellStyleWithBoxOptions(CellStyle* style, StyleBoxOptions* boxOptions)
{
    if (style->boxOptions == boxOptions)
        return style;
    StyleEditor editor(style);
    editor.setBoxOptions(boxOptions);
    return editor.finish();
}

CellStyle* SetCellStyleFontAndLevel(CellStyle* style, Font* font, int scriptLevel)
{
    static CachedTripleMap<CellStyle*, Font*, int, CellStyle*> results(
        [](CellStyle* style, Font* font, int scriptLevel) {
            return SetCellStyleInt(CellStyleWithFont(style, font), StyleOption::ScriptLevel,
                                   scriptLevel * FixCoordsPerPoint);
        });
    return results.lookup(style, font, scriptLevel);
}

CellStyle* SetCellStyleScriptLevel(CellStyle* style, int scriptLevel, bool isCramped)
{
    static CachedTripleMap<CellStyle*, int, bool, CellStyle*> results(
        [](CellStyle* style, int scriptLevel, bool isCramped) {
            style = SetCellStyleInt(style, StyleOption::ScriptLevel, scriptLevel * FixCoordsPerPoint);
            return SetCellStyleBool(style, StyleOption::CrampedStyle, isCramped);
        });
    return results.lookup(style, scriptLevel, isCramped);
}
