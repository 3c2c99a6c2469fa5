// Styles with one option changed. What a setter made of a style is remembered by its arguments.
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/ExprMemo.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/Assertions.h"
#include "Foundation/InternedStrings.h"
#include "Options/EvaluationContext.h"
#include "Options/NoteFont.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/StyleEditor.h"
#include "Options/Values/OptionConversion.h"

namespace {

NMenuCommand commandOf(CellStyleCommand option)
{
    return PlaceOfStyleOption(option).command;
}

sCellStyle* withExpr(sCellStyle* style, CellStyleCommand option, ExprRef const& expression, bool isConstant)
{
    EvaluationContext context;
    OptionValueRequest request;
    request.option = commandOf(option);
    request.kernelAllowed = false;
    const OptionValueRef own = CreateOptionCache(context, expression.get(), request);
    if (!own)
        return style;
    const OptionValueRef value = CombineOptionCaches(nullptr, OptionValueRead(style, option), own.get());
    StyleEditor editor(style);
    editor.setValue(option, value.get(), true, isConstant && value->isConstant());
    return editor.finish();
}

ExprRef textExpr(CellStyleCommand option, char const* text)
{
    if (!text)
        return Symbol::None;
    int code;
    return CommandValueFromKeyword(commandOf(option), text, code) ? MakeSymbolExpr(text)
                                                                  : MakeStringExpr(text);
}

template <class Value>
using Setter = NCachedQuadrupleMap<sCellStyle*, CellStyleCommand, Value, bool, sCellStyle*>;

}

sCellStyle* SetCellStyleBool(sCellStyle* style, CellStyleCommand option, bool value, bool isConstant)
{
    static Setter<bool> results([](sCellStyle* style, CellStyleCommand option, bool value, bool isConstant) {
        return withExpr(style, option, value ? Symbol::True : Symbol::False, isConstant);
    });
    return results.lookup(style, option, value, isConstant);
}

sCellStyle* SetCellStyleUChar(sCellStyle* style, CellStyleCommand option, int value, bool isConstant)
{
    static Setter<int> results([](sCellStyle* style, CellStyleCommand option, int value, bool isConstant) {
        const NMenuCommand command = commandOf(option);
        const ExprRef expression = CommandValueClass(command) == OptionClass::BitSet
                                       ? KeywordSetExpr(command, std::uint32_t(value))
                                       : NumberOrKeywordExpr(command, value);
        return withExpr(style, option, expression, isConstant);
    });
    return results.lookup(style, option, value, isConstant);
}

sCellStyle* SetCellStyleInt(sCellStyle* style, CellStyleCommand option, int sixteenths, bool isConstant)
{
    static Setter<int> results([](sCellStyle* style, CellStyleCommand option, int value, bool isConstant) {
        return withExpr(style, option, SixteenthsOrKeywordExpr(commandOf(option), value), isConstant);
    });
    return results.lookup(style, option, sixteenths, isConstant);
}

sCellStyle* SetCellStyleDouble(sCellStyle* style, CellStyleCommand option, double value, bool isConstant)
{
    static Setter<double> results(
        [](sCellStyle* style, CellStyleCommand option, double value, bool isConstant) {
            return withExpr(style, option, RealOrKeywordExpr(commandOf(option), value), isConstant);
        });
    return results.lookup(style, option, value, isConstant);
}

sCellStyle* SetCellStyleString(sCellStyle* style, CellStyleCommand option, char const* value, bool isConstant)
{
    static Setter<char const*> results(
        [](sCellStyle* style, CellStyleCommand option, char const* value, bool isConstant) {
            return withExpr(style, option, textExpr(option, value), isConstant);
        });
    return results.lookup(style, option, InternCString(value), isConstant);
}

sCellStyle* SetCellStylePoint(sCellStyle* style, CellStyleCommand option, NPoint value, bool isConstant)
{
    static Setter<NPoint> results([](sCellStyle* style, CellStyleCommand option, NPoint value,
                                     bool isConstant) {
        const auto part = [option](int number) { return SixteenthsOrKeywordExpr(commandOf(option), number); };
        return withExpr(style, option, MakeListExpr(part(value.x), part(value.y)), isConstant);
    });
    return results.lookup(style, option, value, isConstant);
}

sCellStyle* SetCellStyleRect(sCellStyle* style, CellStyleCommand option, NRect const& value, bool isConstant)
{
    static Setter<NRect> results([](sCellStyle* style, CellStyleCommand option, NRect value,
                                    bool isConstant) {
        const auto part = [option](int number) { return SixteenthsOrKeywordExpr(commandOf(option), number); };
        return withExpr(style, option,
                        MakeListExpr(MakeListExpr(part(value.left), part(value.right)),
                                     MakeListExpr(part(value.bottom), part(value.top))),
                        isConstant);
    });
    return results.lookup(style, option, value, isConstant);
}

sCellStyle* SetCellStyleFloatRect(sCellStyle* style, CellStyleCommand option, FloatRect const& value,
                                  bool isConstant)
{
    static Setter<FloatRect> results([](sCellStyle* style, CellStyleCommand option, FloatRect value,
                                        bool isConstant) {
        const auto part = [option](double number) { return RealOrKeywordExpr(commandOf(option), number); };
        return withExpr(style, option,
                        MakeListExpr(MakeListExpr(part(value.left), part(value.right)),
                                     MakeListExpr(part(value.bottom), part(value.top))),
                        isConstant);
    });
    return results.lookup(style, option, value, isConstant);
}

sCellStyle* SetCellStyleGrouping(sCellStyle* style, CellStyleCommand option, int kind, double number,
                                 bool isConstant)
{
    const ExprRef keyword = NumberOrKeywordExpr(commandOf(option), kind);
    return withExpr(style, option, MakeListExpr(keyword, MakeCoordinateExpr(number, number == int(number))),
                    isConstant);
}

sCellStyle* SetCellStyleExpr(sCellStyle* style, CellStyleCommand option, ExprObject const* value,
                             bool isConstant)
{
    static Setter<ExprObject const*> results(
        [](sCellStyle* style, CellStyleCommand option, ExprObject const* value, bool isConstant) {
            return withExpr(style, option, value, isConstant);
        });
    return results.lookup(style, option, value, isConstant);
}

sCellStyle* SetCellStyleExprUncached(sCellStyle* style, CellStyleCommand option, ExprObject const* value,
                                     bool isConstant)
{
    return withExpr(style, option, value, isConstant);
}

sCellStyle* SetCellStylePageHeaderValue(sCellStyle* style, CellStyleCommand option,
                                        std::span<ExprObject const* const, 6> values, bool isConstant)
{
    const auto item = [values](std::size_t i) {
        return values[i] ? ExprRef(values[i]) : ExprRef(Symbol::None);
    };
    const ExprRef pages =
        MakeListExpr(MakeListExpr(item(0), item(1), item(2)), MakeListExpr(item(3), item(4), item(5)));
    return withExpr(style, option, pages, isConstant);
}

sCellStyle* SetCellStyleOptionValue(sCellStyle* style, CellStyleCommand option,
                                    FullFormPlusCache const* value)
{
    StyleEditor editor(style);
    editor.setValue(option, value, true, value->isConstant());
    return editor.finish();
}

sCellStyle* SetCellStyleValue(sCellStyle* style, CellStyleCommand option, ExprObject const* value,
                              bool isConstant)
{
    return withExpr(style, option, value, isConstant);
}

sCellStyle* SetCellStyleFlag(sCellStyle* style, CellStyleCommand option, bool isOn)
{
    StyleEditor editor(style);
    editor.setFlag(option, isOn);
    return editor.finish();
}

sCellStyle* CellStyleWithNoteFont(sCellStyle* style, sNoteFont* font)
{
    if (style->font == font)
        return style;
    static NCachedPairMap<sCellStyle*, sNoteFont*, sCellStyle*> results(
        [](sCellStyle* style, sNoteFont* font) {
            StyleEditor editor(style);
            editor.setFont(font);
            return editor.finish();
        });
    return results.lookup(style, font);
}

sCellStyle* CellStyleWithBoxCellStyle(sCellStyle* style, BoxCellStyle* boxOptions)
{
    if (style->boxOptions == boxOptions)
        return style;
    StyleEditor editor(style);
    editor.setBoxOptions(boxOptions);
    return editor.finish();
}

sCellStyle* SetCellStyleFontAndLevel(sCellStyle* style, sNoteFont* font, int scriptLevel)
{
    static NCachedTripleMap<sCellStyle*, sNoteFont*, int, sCellStyle*> results(
        [](sCellStyle* style, sNoteFont* font, int scriptLevel) {
            return SetCellStyleInt(CellStyleWithNoteFont(style, font), CellStyleCommand::ScriptLevel,
                                   scriptLevel * FixCoordsPerPoint);
        });
    return results.lookup(style, font, scriptLevel);
}

sCellStyle* SetCellStyleScriptLevel(sCellStyle* style, int scriptLevel, bool isCramped)
{
    static NCachedTripleMap<sCellStyle*, int, bool, sCellStyle*> results(
        [](sCellStyle* style, int scriptLevel, bool isCramped) {
            style = SetCellStyleInt(style, CellStyleCommand::ScriptLevel, scriptLevel * FixCoordsPerPoint);
            return SetCellStyleBool(style, CellStyleCommand::CrampedStyle, isCramped);
        });
    return results.lookup(style, scriptLevel, isCramped);
}
