#include "Controls/TypedValue.h"

#include "Boxes/EvaluationServices.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/NumberExpr.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Foundation/Text/CharacterEscapes.h"
#include "Synaptor/LinkText.h"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <limits>
#include <optional>
#include <string>

namespace {

// That of a string or a row of strings; nothing for any structure.
bool appendText(ExprObject const* boxes, std::string& text)
{
    if (boxes->isString()) {
        text += boxes->text();
        return true;
    }
    if (!boxes->isCallOf("RowBox") || boxes->length() != 1 || !boxes->part(1)->isList())
        return false;
    ExprObject const* const parts = boxes->part(1);
    for (int i = 1; i <= parts->length(); ++i)
        if (!appendText(parts->part(i), text))
            return false;
    return true;
}

std::optional<std::string> plainText(ExprObject const* boxes)
{
    std::string text;
    if (!appendText(boxes, text))
        return std::nullopt;
    return text;
}

ExprRef exactNumber(std::string const& text)
{
    const bool isReal = text.find('.') != std::string::npos;
    return NumberFromExactText(text, !isReal);
}

// 7.00, .5 or 1.5e3, as people write them. More digits than a machine number holds are for the kernel.
ExprRef realNumber(std::string const& text)
{
    double number = 0;
    char const* const end = text.data() + text.size();
    const auto [last, error] = std::from_chars(text.data(), end, number);
    const bool isReal = error == std::errc() && last == end && text.find_first_of(".eE") != text.npos;
    return isReal && std::ranges::count_if(text, isdigit) <= std::numeric_limits<double>::digits10
               ? ExprRef(MakeRealExpr(number))
               : nullptr;
}

ExprRef askKernel(char const* function, ExprRef const& boxes, bool takesForm,
                  EvaluationContext const& context)
{
    const ExprRef call = takesForm ? MakeFunctionExpr(function, boxes, Symbol::StandardForm)
                                   : MakeFunctionExpr(function, boxes);
    ExprRef answer = GetEvaluationServices().evaluateAndWait(context, call.get(), CodeAuthor::Document);
    const bool isNone = !answer || answer == call || answer == Symbol::Failed || answer == Symbol::Aborted;
    return isNone ? nullptr : answer;
}

}

bool ReadTypedValueKind(ExprObject const* written, TypedValueKind& kind)
{
    using enum TypedValueKind;
    const auto isNamed = [](ExprObject const* name, char const* wanted) {
        return name->isSymbol() && name->text() == std::string_view(wanted);
    };
    if (written->isCallOf(Symbol::Hold) && written->length() == 1 &&
        isNamed(written->part(1), "Expression")) {
        kind = HeldExpression;
        return true;
    }
    constexpr std::pair<char const*, TypedValueKind> names[] = {
        {"Boxes", Boxes}, {"Expression", Expression}, {"String", String}, {"Number", Number}};
    for (auto const& [name, named] : names)
        if (isNamed(written, name)) {
            kind = named;
            return true;
        }
    return false;
}

ExprRef PlainCharactersOf(ExprObject const& string)
{
    return MakeStringExprFromUnicode(WithSpelledOperators(DecodeLinkText(string.text())));
}

ExprRef ValueOfTypedBoxes(ExprRef const& boxes, TypedValueKind kind, EvaluationContext const& context)
{
    using enum TypedValueKind;
    if (kind == Boxes)
        return boxes;
    const std::optional<std::string> text = plainText(boxes.get());
    const bool isEmpty = text && text->empty();
    if (kind == String) {
        const ExprRef string = text ? MakeStringExpr(*text)
                                    : askKernel("FrontEnd`Private`BoxToSimpleString", boxes, false, context);
        return string && string->isString() ? PlainCharactersOf(*string) : nullptr;
    }
    if (kind == HeldExpression)
        return askKernel("FrontEnd`Private`InputFieldBoxToHeldExpression", boxes, true, context);
    if (isEmpty)
        return kind == Expression ? ExprRef(Symbol::Null) : nullptr;
    // Numbers need no kernel.
    if (ExprRef number = text ? exactNumber(*text) : nullptr)
        return number;
    if (ExprRef number = text && kind == Number ? realNumber(*text) : nullptr)
        return number;
    return askKernel(kind == Number ? "FrontEnd`Private`InputFieldBoxToNumberExpression"
                                    : "FrontEnd`Private`InputFieldBoxToExpression",
                     boxes, true, context);
}

// Only the kernel knows all ways to write a number. Here each character is looked at by itself; behind a base
// there may be letters, and an exponent stands behind one. A backslash could spell any.
bool MayBeTypedInto(TypedValueKind kind, std::u16string_view token)
{
    const bool hasBase = !token.empty() && IsASCIIDigit(token.front()) && token.find(u'^') != token.npos;
    const auto isOfCode = [hasBase](char16_t character) {
        const bool isExponent = (character | 0x20) == u'e';
        return character == u'\\' || (IsASCIILetter(character) && !isExponent && !hasBase);
    };
    return kind != TypedValueKind::Number || std::ranges::none_of(token, isOfCode);
}

ExprRef QuestionForTypedBoxes(ExprRef const& value, TypedValueKind kind)
{
    using enum TypedValueKind;
    const auto boxesOf = [](ExprRef const& shown) {
        return MakeFunctionExpr(Symbol::ToBoxes, shown, Symbol::StandardForm);
    };
    switch (kind) {
    case Boxes:
    case String:
        return value;
    case HeldExpression:
        return boxesOf(MakeFunctionExpr("Apply", MakeSymbolExpr("HoldForm"), value));
    default:
        return boxesOf(value);
    }
}
