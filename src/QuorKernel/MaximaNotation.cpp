#include "QuorKernel/MaximaNotation.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/Links/LinkStrings.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Foundation/Text/UTF8.h"
#include "QuorKernel/NamesAtSchool.h"

#include <algorithm>
#include <cctype>
#include <span>

namespace {

// What this kernel calls otherwise.
struct OtherName
{
    std::string_view here, maxima;
};
constexpr OtherName constants[] = {{"Pi", "%pi"},
                                   {"E", "%e"},
                                   {"I", "%i"},
                                   {"Infinity", "inf"},
                                   {"True", "true"},
                                   {"False", "false"},
                                   {"EulerGamma", "%gamma"},
                                   {"GoldenRatio", "%phi"}};
constexpr OtherName functions[] = {{"And", "and"},
                                   {"BracketingBar", "in_bars"},
                                   {"Ceiling", "ceiling"},
                                   {"Cross", "cross_product"},
                                   {"Dot", "."},
                                   {"Equal", "="},
                                   {"Floor", "floor"},
                                   {"Greater", ">"},
                                   {"GreaterEqual", ">="},
                                   {"Integrate", "integrate"},
                                   {"Less", "<"},
                                   {"LessEqual", "<="},
                                   {"List", "["},
                                   {"Log", "log"},
                                   {"Multiplication", "cross_product"},
                                   {"Not", "not"},
                                   {"Or", "or"},
                                   {"Product", "product"},
                                   {"Rule", "->"},
                                   {"Set", "="},
                                   {"Sqrt", "sqrt"},
                                   {"SetDelayed", ":="},
                                   {"Subscript", "@"},
                                   {"Sum", "sum"},
                                   {"Unequal", "#"}};

struct ShownSign
{
    std::string_view name;
    std::u16string_view sign;
};
constexpr ShownSign shownSigns[] = {{"%pi", u"π"}, {"%e", u"ⅇ"}, {"%i", u"ⅈ"}, {"inf", u"∞"}};

using Name = MaximaForm::Name;
constexpr struct OperatorRow
{
    std::string_view head;
    MaximaForm form;
} operators[] = {
    {"[", {Name::None, "[", ",", u",", "]", nullptr}}, {"{", {Name::None, "{", ",", u",", "}", nullptr}},
    {"(", {Name::None, "(", ",", u",", ")", nullptr}}, {"@", {Name::FirstPart, "[", ",", u",", "]", nullptr}},
    {"=", {Name::None, "", "=", u"=", "", "=="}},      {"#", {Name::None, "", "#", u"≠", "", "=="}},
    {"<", {Name::None, "", "<", u"<", "", "<"}},       {"<=", {Name::None, "", "<=", u"≤", "", "<="}},
    {">", {Name::None, "", ">", u">", "", ">"}},       {">=", {Name::None, "", ">=", u"≥", "", ">="}},
    {"and", {Name::None, "", "and", u"∧", "", "&&"}},  {"or", {Name::None, "", "or", u"∨", "", "||"}},
    {"not", {Name::None, "not ", "", u"", "", "&&"}},  {"->", {Name::None, "", "->", u"→", "", "->"}},
    {":=", {Name::None, "", ":=", u":=", "", ":="}},   {":", {Name::None, "", ":", u":", "", "="}},
    {".", {Name::None, "", ".", u".", "", "*"}},
};

// In lines these stand for what people mean by them. Blanks keep them apart from the names beside them.
constexpr struct LineSign
{
    char16_t sign;
    std::string_view text;
} lineSigns[] = {{u'π', " %pi "}, {u'ⅇ', " %e "}, {u'ⅈ', " %i "},  {u'∞', " inf "},  {u'−', "-"},
                 {u'–', "-"},     {u'·', " ⋅ "},  {u'⋅', " ⋅ "},   {u'×', " × "},    {u'÷', " ÷ "},
                 {u'↑', " ↑ "},   {u'≤', "<="},   {u'≥', ">="},    {u'≠', "#"},      {u'√', " sqrt "},
                 {u'∧', " and "}, {u'∨', " or "}, {u'¬', " not "}, {u'\u00A0', " "}, {u'\u202F', " "},
                 {u'\r', "\n"}};
constexpr std::u16string_view raisedDigits = u"⁰¹²³⁴⁵⁶⁷⁸⁹⁻";

constexpr MaximaForm formOfCall = {Name::Head, "(", ",", u",", ")", nullptr};

}

// Texts and comments stay as they are.
std::string LinesForMaxima(std::u16string_view typed)
{
    std::string lines;
    bool isInText = false, isEscaped = false, isRaised = false;
    int comments = 0;
    for (std::size_t at = 0; at < typed.size(); ++at) {
        const std::u16string_view two = typed.substr(at, 2);
        comments += int(!isInText && two == u"/*") - int(!isInText && comments > 0 && two == u"*/");
        const bool isCode = !isInText && comments == 0;
        isInText ^= comments == 0 && typed[at] == u'"' && !isEscaped;
        isEscaped = typed[at] == u'\\' && !isEscaped;
        const std::size_t digit = isCode ? raisedDigits.find(typed[at]) : typed.npos;
        if (isRaised != (digit != typed.npos))
            lines += isRaised ? ")" : " ↑ (";
        isRaised = digit != typed.npos;
        auto const* const sign = std::ranges::find(lineSigns, typed[at], &LineSign::sign);
        if (isRaised)
            lines += "0123456789-"[digit];
        else if (isCode && sign != std::end(lineSigns))
            lines += sign->text;
        else
            lines += ToUTF8(typed.substr(at, 1 + std::size_t(typed[at] >> 10 == 0x36)));
        at += std::size_t(typed[at] >> 10 == 0x36);
    }
    return isRaised ? lines + ')' : lines;
}

ExprRef MaximaName(std::string_view name)
{
    return MakeSymbolExpr(std::string(MaximaContext).append(name));
}

ExprRef MaximaCall(std::string_view head, std::span<ExprRef const> arguments)
{
    return MakeFunctionExpr(MaximaName(head), arguments);
}

std::string SignOfMaximaName(std::string_view name)
{
    name = WithoutMaximaContext(name);
    for (ShownSign const& shown : shownSigns)
        if (shown.name == name)
            return UnicodeToLinkText(std::u16string(shown.sign));
    return std::string(name);
}

std::string NumberInMaxima(std::string_view digits)
{
    const std::size_t precision = digits.find('`'), exponent = digits.find("*^");
    std::string number(digits.substr(0, std::min(precision, exponent)));
    if (number.ends_with('.'))
        number += '0';
    const bool isLong = precision != digits.npos && precision + 1 < digits.size() &&
                        std::isdigit(static_cast<unsigned char>(digits[precision + 1]));
    const std::string power(exponent == digits.npos ? "" : digits.substr(exponent + 2));
    return isLong || !power.empty() ? number + (isLong ? 'b' : 'e') + (power.empty() ? "0" : power) : number;
}

// Empty for any that is no name of maxima's.
static std::string_view headInMaxima(ExprObject const* expression)
{
    const std::string_view head = expression->isCall() && expression->head()->isSymbol()
                                      ? expression->head()->text()
                                      : std::string_view();
    return head.starts_with(MaximaContext) ? WithoutMaximaContext(head) : std::string_view();
}

std::optional<MaximaForm> MaximaFormOf(ExprObject const* expression)
{
    if (!expression->head()->isSymbol()) // li[2](x)
        return expression->head()->isCall() && MaximaFormOf(expression->head()) ? std::optional(formOfCall)
                                                                                : std::nullopt;
    const std::string_view name = headInMaxima(expression);
    if (name.empty())
        return std::nullopt;
    auto const* const row = std::ranges::find(operators, name, &OperatorRow::head);
    return row != std::end(operators) ? row->form : formOfCall;
}

namespace {

ExprRef rowOf(std::vector<ExprRef> const& parts)
{
    return MakeFunctionExpr("RowBox", MakeListExpr(std::span(parts)));
}

ExprRef sign(std::u16string_view characters)
{
    return MakeStringExprFromUnicode(characters);
}

// Behind ∑, lim and d/dx.
ExprRef factorBox(ExprObject const* factor, ExprFunction const& toBoxes)
{
    return factor->isCallOf(Symbol::Plus) ? rowOf({sign(u"("), toBoxes(factor), sign(u")")})
                                          : toBoxes(factor);
}

ExprRef integralBox(std::vector<ExprRef> const& given, ExprFunction const& toBoxes)
{
    if (given.size() != 2 && given.size() != 4)
        return nullptr;
    const ExprRef begin = given.size() == 2
                              ? sign(u"∫")
                              : MakeFunctionExpr("SubsuperscriptBox", sign(u"∫"), toBoxes(given[2].get()),
                                                 toBoxes(given[3].get()));
    return rowOf({begin, rowOf({toBoxes(given[0].get()), rowOf({sign(u"ⅆ"), toBoxes(given[1].get())})})});
}

ExprRef seriesBox(std::u16string_view series, std::vector<ExprRef> const& given, ExprFunction const& toBoxes)
{
    if (given.size() != 4)
        return nullptr;
    return rowOf({MakeFunctionExpr("UnderoverscriptBox", sign(series),
                                   rowOf({toBoxes(given[1].get()), sign(u"="), toBoxes(given[2].get())}),
                                   toBoxes(given[3].get())),
                  factorBox(given[0].get(), toBoxes)});
}

ExprRef limitBox(std::vector<ExprRef> const& given, ExprFunction const& toBoxes)
{
    if (given.size() != 3)
        return nullptr;
    return rowOf({MakeFunctionExpr("UnderscriptBox", sign(u"lim"),
                                   rowOf({toBoxes(given[1].get()), sign(u"→"), toBoxes(given[2].get())})),
                  factorBox(given[0].get(), toBoxes)});
}

// dy/dx, and d/dx before what is no letter.
ExprRef derivativeBox(std::vector<ExprRef> const& given, ExprFunction const& toBoxes)
{
    if (given.size() != 3 || !given[2]->isMachineInteger())
        return nullptr;
    const bool isRepeated = given[2]->integerValue() != 1;
    const auto raised = [&](ExprRef const& base) {
        return isRepeated ? MakeFunctionExpr("SuperscriptBox", base, toBoxes(given[2].get())) : base;
    };
    const ExprRef above = raised(sign(u"ⅆ")), below = rowOf({sign(u"ⅆ"), raised(toBoxes(given[1].get()))});
    if (given[0]->isSymbol() || headInMaxima(given[0].get()) == "@")
        return MakeFunctionExpr("FractionBox", rowOf({above, toBoxes(given[0].get())}), below);
    return rowOf({MakeFunctionExpr("FractionBox", above, below), factorBox(given[0].get(), toBoxes)});
}

ExprRef matrixBox(std::vector<ExprRef> const& given, ExprFunction const& toBoxes)
{
    std::vector<ExprRef> rows;
    for (ExprRef const& row : given) {
        if (headInMaxima(row.get()) != "[")
            return nullptr;
        std::vector<ExprRef> entries = ArgumentsOf(row.get());
        std::ranges::transform(entries, entries.begin(), toBoxes, &ExprRef::get);
        rows.push_back(MakeListExpr(std::span(entries)));
    }
    return rowOf({sign(u"("), MakeFunctionExpr("GridBox", MakeListExpr(std::span(rows))), sign(u")")});
}

// Values that are pasted into other languages have their lists in braces, which become square there. Those of
// a set are marked, and stay.
ExprRef setBox(std::vector<ExprRef> const& members, ExprFunction const& toBoxes)
{
    const auto brace = [](std::u16string_view text) {
        return MakeFunctionExpr("TagBox", sign(text), MakeStringExpr("Set"));
    };
    std::vector<ExprRef> parts = {brace(u"{")};
    for (ExprRef const& member : members) {
        if (parts.size() > 1)
            parts.insert(parts.end(), {sign(u","), sign(u" ")});
        parts.push_back(toBoxes(member.get()));
    }
    parts.push_back(brace(u"}"));
    return rowOf(parts);
}

}

ExprRef MakeMaximaNotation(ExprObject const* expression, ExprFunction const& toBoxes)
{
    const std::string_view name = headInMaxima(expression);
    if (!name.starts_with('\''))
        return nullptr;
    const std::vector<ExprRef> given = ArgumentsOf(expression);
    return name == "'integrate" ? integralBox(given, toBoxes)
           : name == "'sum"     ? seriesBox(u"∑", given, toBoxes)
           : name == "'product" ? seriesBox(u"∏", given, toBoxes)
           : name == "'limit"   ? limitBox(given, toBoxes)
           : name == "'diff"    ? derivativeBox(given, toBoxes)
                                : nullptr;
}

ExprRef MakeMaximaBox(ExprObject const* expression, ExprFunction const& toBoxes)
{
    const std::string_view name = headInMaxima(expression);
    if (name == "@" && expression->length() > 1)
        return MakeScriptBox("SubscriptBox", ArgumentsOf(expression), toBoxes);
    if (name == "{")
        return setBox(ArgumentsOf(expression), toBoxes);
    return name == "matrix" && expression->length() > 0 ? matrixBox(ArgumentsOf(expression), toBoxes)
                                                        : nullptr;
}

namespace {

std::vector<ExprRef> allInMaxima(ExprObject const* call)
{
    std::vector<ExprRef> parts = ArgumentsOf(call);
    std::ranges::transform(parts, parts.begin(), InMaximasNames, &ExprRef::get);
    return parts;
}

// Integrate[f, {x, 0, 1}] is integrate(f, x, 0, 1).
ExprRef withoutRanges(std::string_view function, ExprObject const* call)
{
    ExprRef written = InMaximasNames(call->part(1));
    for (int i = 2; i <= call->length(); ++i) {
        std::vector<ExprRef> arguments = {written};
        if (call->part(i)->isList())
            for (ExprRef const& part : allInMaxima(call->part(i)))
                arguments.push_back(part);
        else
            arguments.push_back(InMaximasNames(call->part(i)));
        written = MaximaCall(function, arguments);
    }
    return written;
}

// As the reader has it below a root.
bool isHalf(ExprObject const* exponent)
{
    ExprObject const* const divisor = exponent->isCallOf(Symbol::Times, 2) ? exponent->part(2) : nullptr;
    return divisor && divisor->isCallOf(Symbol::Power, 2) && exponent->part(1)->isMachineInteger() &&
           exponent->partInteger(1) == 1 && divisor->part(1)->isMachineInteger() &&
           divisor->partInteger(1) == 2 && divisor->part(2)->isMachineInteger() &&
           divisor->partInteger(2) == -1;
}

ExprRef limitInMaxima(ExprObject const* call)
{
    ExprObject const* const place = call->part(2);
    std::vector<ExprRef> arguments = {InMaximasNames(call->part(1)), InMaximasNames(place->part(1)),
                                      InMaximasNames(place->part(2))};
    if (call->length() > 2 && call->part(3)->isRule() && call->part(3, 2)->isString())
        arguments.push_back(
            MaximaName(std::string_view(call->part(3)->text(2)) == "FromAbove" ? "plus" : "minus"));
    return MaximaCall("limit", arguments);
}

}

ExprRef InMaximasNames(ExprObject const* expression)
{
    if (expression->isSymbol()) {
        auto const* const constant =
            std::ranges::find(constants, std::string_view(expression->text()), &OtherName::here);
        return constant == std::end(constants) ? ExprRef(expression) : MaximaName(constant->maxima);
    }
    if (expression->isAtom())
        return expression;
    ExprObject const* const head = expression->head();
    if (expression->length() == 1 && head->head()->isCallOf("Derivative", 1)) // dy/dx
        return MaximaCall("derivative_of",
                          {InMaximasNames(head->part(1)), InMaximasNames(expression->part(1)),
                           ExprRef(head->head()->part(1))});
    if (expression->isCallOf("D", 2) && headInMaxima(expression->part(1)) == "@" &&
        expression->part(2)->isListOf(2)) // that of a letter with an index
        return MaximaCall("derivative_of",
                          {InMaximasNames(expression->part(1)), InMaximasNames(expression->part(2, 1)),
                           ExprRef(expression->part(2, 2))});
    if (!head->isSymbol())
        return MakeFunctionExpr(InMaximasNames(head), std::span<ExprRef const>(allInMaxima(expression)));
    const std::string_view name = head->text();
    if (expression->isCallOf(Symbol::Power, 2) && isHalf(expression->part(2)))
        return MaximaCall("sqrt", {InMaximasNames(expression->part(1))});
    if (name == "D")
        return withoutRanges("diff", expression);
    if (name == "DotOperator") // maxima's own products are those of lists, too
        return MakeFunctionExpr(Symbol::Times, std::span<ExprRef const>(allInMaxima(expression)));
    if (name == "Integrate" || name == "Sum" || name == "Product")
        return withoutRanges(name == "Integrate" ? "integrate"
                             : name == "Sum"     ? "sum"
                                                 : "product",
                             expression);
    if (name == "Limit" && expression->length() > 1 && expression->part(2)->isRule())
        return limitInMaxima(expression);
    std::vector<ExprRef> parts = allInMaxima(expression);
    if (name == "CompoundExpression") { // a ; that ends the input may stand in a fraction or a power
        std::erase(parts, ExprRef(Symbol::Null));
        return parts.size() == 1 ? parts[0] : MaximaCall("(", parts);
    }
    if (expression->isList() && !parts.empty() &&
        std::ranges::all_of(ArgumentsOf(expression), [](ExprRef const& row) { return row->isList(); }))
        return MaximaCall("matrix", parts);
    if (auto const* const known = std::ranges::find(functions, name, &OtherName::here);
        known != std::end(functions))
        return MaximaCall(known->maxima, parts);
    const std::string_view inBooks = NameInBooks(name);
    return MakeFunctionExpr(inBooks.empty() ? ExprRef(head) : MaximaName(inBooks), std::span(parts));
}
