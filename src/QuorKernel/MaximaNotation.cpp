#include "QuorKernel/MaximaNotation.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/Links/LinkStrings.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Foundation/Text/UTF8.h"
#include "QuorKernel/InputReader.h"
#include "QuorKernel/SchoolNotation.h"

#include <algorithm>
#include <cctype>
#include <span>

namespace {

std::string inContext(std::string_view name)
{
    return std::string(MaximaContext).append(name);
}

ExprRef nameOf(std::string_view name)
{
    return MakeSymbolExpr(inContext(name));
}

ExprRef callOf(std::string_view head, std::span<ExprRef const> arguments)
{
    return MakeFunctionExpr(nameOf(head), arguments);
}

ExprRef callOf(std::string_view head, std::initializer_list<ExprRef> arguments)
{
    return callOf(head, std::span(arguments.begin(), arguments.size()));
}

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
constexpr OtherName functions[] = {{"And", "and"},         {"BracketingBar", "in_bars"},
                                   {"Ceiling", "ceiling"}, {"Cross", "cross_product"},
                                   {"Dot", "."},           {"Equal", "="},
                                   {"Floor", "floor"},     {"Greater", ">"},
                                   {"GreaterEqual", ">="}, {"Integrate", "integrate"},
                                   {"Less", "<"},          {"LessEqual", "<="},
                                   {"List", "["},          {"Log", "log"},
                                   {"Not", "not"},         {"Or", "or"},
                                   {"Product", "product"}, {"Rule", "->"},
                                   {"Set", "="},           {"Sqrt", "sqrt"},
                                   {"SetDelayed", ":="},   {"Subscript", "@"},
                                   {"Sum", "sum"},         {"Unequal", "#"}};

struct ShownSign
{
    std::string_view name;
    std::u16string_view sign;
};
constexpr ShownSign shownSigns[] = {
    {"%pi", u"π"}, {"%e", u"ⅇ"}, {"%i", u"ⅈ"}, {"inf", u"∞"}, {"%gamma", u"γ"}};

using Name = MaximaForm::Name;
constexpr struct OperatorRow
{
    std::string_view head;
    MaximaForm form;
} operators[] = {
    {"[", {Name::None, "[", ",", u",", "]", nullptr}}, {"{", {Name::None, "{", ",", u",", "}", nullptr}},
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
} lineSigns[] = {{u'π', " %pi "},  {u'ⅇ', " %e "},   {u'ⅈ', " %i "}, {u'∞', " inf "}, {u'−', "-"},
                 {u'–', "-"},      {u'·', " ⋅ "},    {u'⋅', " ⋅ "},  {u'×', " × "},   {u'÷', " ÷ "},
                 {u'↑', " ↑ "},    {u'≤', "<="},     {u'≥', ">="},   {u'≠', "#"},     {u'√', " sqrt "},
                 {u'\u00A0', " "}, {u'\u202F', " "}, {u'\r', "\n"}};
constexpr std::u16string_view raisedDigits = u"⁰¹²³⁴⁵⁶⁷⁸⁹⁻";

constexpr MaximaForm formOfCall = {Name::Head, "(", ",", u",", ")", nullptr};

}

// Texts and comments stay as they are.
std::string LinesForMaxima(std::u16string_view typed)
{
    std::string lines;
    bool isInText = false, isRaised = false;
    int comments = 0;
    for (std::size_t at = 0; at < typed.size(); ++at) {
        const std::u16string_view two = typed.substr(at, 2);
        comments += int(!isInText && two == u"/*") - int(!isInText && comments > 0 && two == u"*/");
        const bool isCode = !isInText && comments == 0;
        isInText ^= comments == 0 && typed[at] == u'"' && (at == 0 || typed[at - 1] != u'\\');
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

std::optional<MaximaForm> MaximaFormOf(ExprObject const* expression)
{
    ExprObject const* head = expression->head();
    const bool isNamed = head->isSymbol();
    while (!head->isSymbol() && head->kind() == ExprKind::Function)
        head = head->head();
    if (!head->isSymbol() || !std::string_view(head->text()).starts_with(MaximaContext))
        return std::nullopt;
    const std::string_view name = WithoutMaximaContext(head->text());
    if (isNamed && name == "@")
        return MaximaForm{Name::FirstPart, "[", ",", u",", "]", nullptr};
    auto const* const row = std::ranges::find(operators, name, &OperatorRow::head);
    return isNamed && row != std::end(operators) ? row->form : formOfCall;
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
    if (given[0]->isSymbol())
        return MakeFunctionExpr("FractionBox", rowOf({above, toBoxes(given[0].get())}), below);
    return rowOf({MakeFunctionExpr("FractionBox", above, below), factorBox(given[0].get(), toBoxes)});
}

}

ExprRef MakeMaximaNotation(ExprObject const* expression, ExprFunction const& toBoxes)
{
    if (!expression->head()->isSymbol() ||
        !std::string_view(expression->head()->text()).starts_with(MaximaContext))
        return nullptr;
    const std::string_view name = WithoutMaximaContext(expression->head()->text());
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
    static const std::string matrix = inContext("matrix"), index = inContext("@"), list = inContext("[");
    if (expression->hasHead(index.c_str()) && expression->length() > 1) {
        std::vector<ExprRef> indices;
        for (int i = 2; i <= expression->length(); ++i) {
            if (i > 2)
                indices.push_back(MakeStringExpr(","));
            indices.push_back(toBoxes(expression->part(i)));
        }
        return MakeFunctionExpr("SubscriptBox", toBoxes(expression->part(1)),
                                indices.size() == 1 ? indices[0] : rowOf(indices));
    }
    if (!expression->hasHead(matrix.c_str()) || expression->length() == 0)
        return nullptr;
    std::vector<ExprRef> rows;
    for (ExprRef const& row : ArgumentsOf(expression)) {
        if (!row->hasHead(list.c_str()))
            return nullptr;
        std::vector<ExprRef> entries = ArgumentsOf(row.get());
        std::ranges::transform(entries, entries.begin(), toBoxes, &ExprRef::get);
        rows.push_back(MakeListExpr(std::span(entries)));
    }
    return rowOf({MakeStringExpr("("), MakeFunctionExpr("GridBox", MakeListExpr(std::span(rows))),
                  MakeStringExpr(")")});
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
        written = callOf(function, arguments);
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
            nameOf(std::string_view(call->part(3)->text(2)) == "FromAbove" ? "plus" : "minus"));
    return callOf("limit", arguments);
}

}

ExprRef InMaximasNames(ExprObject const* expression)
{
    if (expression->isSymbol()) {
        auto const* const constant =
            std::ranges::find(constants, std::string_view(expression->text()), &OtherName::here);
        return constant == std::end(constants) ? ExprRef(expression) : nameOf(constant->maxima);
    }
    if (expression->isAtom())
        return expression;
    ExprObject const* const head = expression->head();
    if (head->isCallOf("Derivative", 1) ||
        (expression->length() == 1 && head->head()->isCallOf("Derivative", 1)))
        return callOf("derivative_of", {InMaximasNames(head->part(1)), InMaximasNames(expression->part(1)),
                                        ExprRef(head->head()->part(1))});
    if (!head->isSymbol())
        return MakeFunctionExpr(InMaximasNames(head), std::span<ExprRef const>(allInMaxima(expression)));
    const std::string_view name = head->text();
    if (expression->isCallOf(Symbol::Power, 2) && isHalf(expression->part(2)))
        return callOf("sqrt", {InMaximasNames(expression->part(1))});
    if (name == "D")
        return withoutRanges("diff", expression);
    if (name == "Integrate" || name == "Sum" || name == "Product")
        return withoutRanges(name == "Integrate" ? "integrate"
                             : name == "Sum"     ? "sum"
                                                 : "product",
                             expression);
    if (name == "Limit" && expression->length() > 1 && expression->part(2)->isRule())
        return limitInMaxima(expression);
    const std::vector<ExprRef> parts = allInMaxima(expression);
    if (expression->isList() && !parts.empty() &&
        std::ranges::all_of(ArgumentsOf(expression), [](ExprRef const& row) { return row->isList(); }))
        return callOf("matrix", parts);
    if (auto const* const known = std::ranges::find(functions, name, &OtherName::here);
        known != std::end(functions))
        return callOf(known->maxima, parts);
    const std::string_view inBooks = NameInBooks(name);
    return MakeFunctionExpr(inBooks.empty() ? ExprRef(head) : nameOf(inBooks), std::span(parts));
}

namespace {

// Names, calls, lists and indices are read here, as they are in maxima's lines. All else is left to the
// reader of formulas, which gets them as operands.

std::u16string textOf(ExprObject const* box)
{
    return box->isString() ? LinkTextToUnicode(box->text()) : std::u16string();
}

bool isToken(ExprRef const& box, std::u16string_view text)
{
    return textOf(box.get()) == text;
}

bool isInName(char16_t c)
{
    return IsASCIILetter(c) || c == u'_' || c == u'%' || (c >= u'\u0386' && c < u'\u2000') ||
           (c >= u'\u00C0' && c <= u'\u024F' && c != u'×' && c != u'÷');
}

bool isName(ExprObject const* box)
{
    const std::u16string text = textOf(box);
    return !text.empty() && isInName(text[0]) && text != u"π" && text != u"%";
}

ExprRef operand(ExprRef const& meaning)
{
    return MakeFunctionExpr("InterpretationBox", MakeStringExpr("x"), meaning);
}

bool isRow(ExprObject const* box)
{
    return box->isList() || (box->isCallOf("RowBox", 1) && box->part(1)->isList());
}

// ∑ and ∏ take what stands behind them in their row.
bool isSeries(ExprObject const* row)
{
    ExprObject const* const parts = row->isList() ? row : row->part(1);
    ExprObject const* const first = parts->length() > 1 ? parts->part(1) : nullptr;
    return first && (first->isCallOf("UnderoverscriptBox") || first->isCallOf("SubsuperscriptBox")) &&
           first->length() > 2 && (textOf(first->part(1)) == u"∑" || textOf(first->part(1)) == u"∏");
}

void addPieces(ExprObject const* box, std::vector<ExprRef>& pieces)
{
    if (!isRow(box) || isSeries(box)) {
        pieces.push_back(box);
        return;
    }
    for (ExprRef const& part : ArgumentsOf(box->isList() ? box : box->part(1)))
        addPieces(part.get(), pieces);
}

class FormulaReader
{
public:
    explicit FormulaReader(IsMaximaFunction const& isKnownFunction) : isFunction(isKnownFunction) {}

    ExprRef read(std::span<ExprRef const> pieces) const
    {
        if (const auto colon =
                std::ranges::find_if(pieces, [](ExprRef const& p) { return isToken(p, u":"); });
            colon != pieces.end())
            return callOf(":", {read({pieces.begin(), colon}), read({colon + 1, pieces.end()})});
        const std::vector<ExprRef> prepared = prepare(pieces);
        return InMaximasNames(ReadBoxes(MakeListExpr(std::span(prepared)).get()).get());
    }

private:
    using Pieces = std::span<ExprRef const>;

    // All that is no row keeps its shape.
    ExprRef prepareBox(ExprRef const& box) const
    {
        if (box->isString())
            return isName(box.get()) ? operand(nameOf(box->text())) : numberOf(box);
        if (box->isAtom() || box->isRule() || box->hasHead("InterpretationBox") || box->hasHead("TagBox"))
            return box;
        if (box->isCallOf("UnderscriptBox", 2) && textOf(box->part(1)) == u"lim")
            return ExprReplacePart(box, 2, prepareBox(box->part(2)));
        if (!isRow(box.get()))
            return ExprMapParts(box.get(), [this](ExprObject const* part) { return prepareBox(part); });
        std::vector<ExprRef> pieces;
        if (isSeries(box.get())) {
            pieces = ArgumentsOf(box->isList() ? box.get() : box->part(1));
            const ExprRef sign = prepareBox(pieces.front());
            pieces = prepare(Pieces(pieces).subspan(1));
            pieces.insert(pieces.begin(), sign);
        } else if (box->isList() && !box->length()) {
            return box;
        } else if (box->isList() && std::ranges::all_of(ArgumentsOf(box.get()), [](ExprRef const& row) {
                       return row->isList();
                   })) { // the rows of a grid
            return ExprMapParts(box.get(), [this](ExprObject const* row) {
                return ExprMapParts(row, [this](ExprObject const* cell) { return prepareBox(cell); });
            });
        } else {
            addPieces(box.get(), pieces);
            pieces = prepare(pieces);
        }
        return MakeFunctionExpr("RowBox", MakeListExpr(std::span(pieces)));
    }

    // 2.5e-3
    static ExprRef numberOf(ExprRef const& token)
    {
        std::string text = token->text();
        const std::size_t exponent = text.find_first_of("eEbB");
        if (exponent == text.npos || !std::isdigit(static_cast<unsigned char>(text[0])))
            return token;
        return MakeStringExpr(text.replace(exponent, 1, "*^"));
    }

    std::vector<ExprRef> prepare(Pieces pieces) const
    {
        std::vector<ExprRef> prepared;
        const bool hasIntegral = std::ranges::any_of(pieces, isIntegral);
        while (!pieces.empty()) {
            const bool isCross = isToken(pieces[0], u"×") && pieces.size() > 1 && endsWithFactor(prepared);
            const std::size_t count =
                isCross ? takeCrossProduct(pieces, prepared) : takeOperand(pieces, prepared, hasIntegral);
            pieces = pieces.subspan(count);
        }
        return prepared;
    }

    // Behind a / it would take away what that divides by.
    static bool endsWithFactor(std::vector<ExprRef> const& prepared)
    {
        const bool isDivisor = prepared.size() > 1 && isToken(prepared[prepared.size() - 2], u"/");
        return !prepared.empty() && !isDivisor && !isToken(prepared.back(), u")") &&
               !isToken(prepared.back(), u"|");
    }

    // That of vectors, if they are.
    std::size_t takeCrossProduct(Pieces pieces, std::vector<ExprRef>& prepared) const
    {
        std::vector<ExprRef> right;
        std::size_t count = 1;
        if (isToken(pieces[1], u"(")) {
            count += closing(pieces, 1);
            right.push_back(operand(read(pieces.subspan(2, count - 3))));
        } else {
            count += takeOperand(pieces.subspan(1), right, false);
        }
        const ExprRef left = InMaximasNames(ReadBoxes(prepared.back().get()).get());
        prepared.back() =
            operand(callOf("cross_product", {left, InMaximasNames(ReadBoxes(right.back().get()).get())}));
        return count;
    }

    static bool isIntegral(ExprRef const& piece)
    {
        return isToken(piece, u"∫") ||
               (piece->kind() == ExprKind::Function && piece->length() > 0 && textOf(piece->part(1)) == u"∫");
    }

    // How many pieces it has taken.
    std::size_t takeOperand(Pieces pieces, std::vector<ExprRef>& prepared, bool hasIntegral) const
    {
        const std::u16string text = textOf(pieces[0].get());
        const bool isMarked = (text == u"%" || text == u"'") && pieces.size() > 1 && baseName(pieces[1]);
        if (isMarked) {
            std::vector<ExprRef> joined(pieces.begin() + 1, pieces.end());
            joined[0] = withMark(joined[0], text == u"%" ? "%" : "'");
            return 1 + takeOperand(joined, prepared, false);
        }
        if (text == u"%") {
            prepared.push_back(operand(nameOf("%")));
            return 1;
        }
        if (text == u"[" || text == u"{") {
            const std::size_t end = closing(pieces, 0);
            prepared.push_back(
                operand(callOf(text == u"[" ? "[" : "{", arguments(pieces.subspan(1, end - 1)))));
            return end + 1;
        }
        if (hasIntegral && text.size() == 2 && text[0] == u'd') { // dx
            prepared.push_back(pieces[0]);
            return 1;
        }
        for (auto const& [word, sign] :
             {std::pair(u"and", "&&"), std::pair(u"or", "||"), std::pair(u"not", "!")})
            if (text == word) {
                prepared.push_back(MakeStringExpr(sign));
                return 1;
            }
        if (ExprRef head = headOf(pieces[0]))
            return takeCall(pieces, std::move(head), prepared);
        if (const std::size_t count = takeRaisedFunction(pieces, prepared); count > 0)
            return count;
        prepared.push_back(prepareBox(pieces[0]));
        return 1;
    }

    // The name at the beginning of x², f₁ and x; null for all else.
    static char const* baseName(ExprRef const& box)
    {
        ExprObject const* base = box.get();
        while (base->isCallOf("SuperscriptBox", 2) || base->isCallOf("SubscriptBox", 2))
            base = base->part(1);
        return isName(base) ? base->text() : nullptr;
    }

    static ExprRef withMark(ExprRef const& box, std::string const& mark)
    {
        return box->isString() ? MakeStringExpr(mark + box->text())
                               : ExprReplacePart(box, 1, withMark(box->part(1), mark));
    }

    // x and x₁, which a bracket behind it calls.
    ExprRef headOf(ExprRef const& box) const
    {
        if (isName(box.get()) || textOf(box.get()).starts_with(u'\''))
            return nameOf(box->text());
        if (!box->isCallOf("SubscriptBox", 2) || !isName(box->part(1)))
            return nullptr;
        std::vector<ExprRef> pieces, parts = {nameOf(box->part(1)->text())};
        addPieces(box->part(2), pieces);
        for (ExprRef const& index : arguments(pieces))
            parts.push_back(index);
        return callOf("@", parts);
    }

    std::size_t takeCall(Pieces pieces, ExprRef head, std::vector<ExprRef>& prepared) const
    {
        std::size_t count = 1;
        if (count < pieces.size() && isToken(pieces[count], u"[")) {
            const std::size_t end = closing(pieces, count);
            std::vector<ExprRef> parts = arguments(pieces.subspan(count + 1, end - count - 1));
            parts.insert(parts.begin(), head);
            head = callOf("@", parts);
            count = end + 1;
        }
        if (count < pieces.size() && isToken(pieces[count], u"(")) {
            const std::size_t end = closing(pieces, count);
            head = call(head, arguments(pieces.subspan(count + 1, end - count - 1)));
            count = end + 1;
        } else if (const std::vector<ExprRef> inside =
                       count < pieces.size() ? inRaisedBracket(pieces[count]) : std::vector<ExprRef>();
                   !inside.empty()) { // f(x)², where the bracket alone is raised
            head = call(head, arguments(Pieces(inside).subspan(1, inside.size() - 2)));
            head = MakeFunctionExpr(Symbol::Power, head, readBox(pieces[count]->part(2)));
            ++count;
        }
        prepared.push_back(operand(head));
        return count;
    }

    static std::vector<ExprRef> inRaisedBracket(ExprRef const& box)
    {
        std::vector<ExprRef> pieces;
        if (box->isCallOf("SuperscriptBox", 2))
            addPieces(box->part(1), pieces);
        const bool isBracket =
            pieces.size() > 1 && isToken(pieces[0], u"(") && closing(pieces, 0) + 1 == pieces.size();
        return isBracket ? pieces : std::vector<ExprRef>();
    }

    // The logarithm to another base has it as an index.
    static ExprRef call(ExprRef const& head, std::vector<ExprRef> const& given)
    {
        static const ExprRef log = nameOf("log");
        static const std::string index = inContext("@");
        if (!head->hasHead(index.c_str()) || head->part(1) != log.get())
            return MakeFunctionExpr(head, std::span(given));
        return MakeFunctionExpr(
            Symbol::Times, callOf("log", given),
            MakeFunctionExpr(Symbol::Power, callOf("log", {ExprRef(head->part(2))}), MakeIntegerExpr(-1)));
    }

    // sin²(x) is the square of the call, and sin⁻¹(x) the inverse function. Behind x² a bracket is a factor.
    std::size_t takeRaisedFunction(Pieces pieces, std::vector<ExprRef>& prepared) const
    {
        ExprRef const& box = pieces[0];
        if (pieces.size() < 2 || !isToken(pieces[1], u"(") || !box->isCallOf("SuperscriptBox", 2) ||
            !isName(box->part(1)) || !isFunction(box->part(1)->text()))
            return 0;
        const std::size_t end = closing(pieces, 1);
        const std::string name = box->part(1)->text();
        const ExprRef exponent = readBox(box->part(2));
        const std::vector<ExprRef> given = arguments(pieces.subspan(2, end - 2));
        const bool isInverse = exponent->isMachineInteger() && exponent->integerValue() == -1;
        if (isInverse && !isFunction("a" + name))
            throw SyntaxFault{0, "Write 1/" + name + "(x), or the name of the inverse function."};
        prepared.push_back(operand(isInverse
                                       ? callOf("a" + name, given)
                                       : MakeFunctionExpr(Symbol::Power, callOf(name, given), exponent)));
        return end + 1;
    }

    ExprRef readBox(ExprObject const* box) const
    {
        std::vector<ExprRef> pieces;
        addPieces(box, pieces);
        return read(pieces);
    }

    static std::size_t closing(Pieces pieces, std::size_t open)
    {
        int depth = 0;
        for (std::size_t at = open; at < pieces.size(); ++at) {
            const std::u16string text = textOf(pieces[at].get());
            depth += int(text == u"(" || text == u"[" || text == u"{") -
                     int(text == u")" || text == u"]" || text == u"}");
            if (depth == 0)
                return at;
        }
        throw SyntaxFault{0, "A bracket has no partner in the same place of the formula."};
    }

    std::vector<ExprRef> arguments(Pieces pieces) const
    {
        std::vector<ExprRef> given;
        int depth = 0;
        std::size_t start = 0;
        for (std::size_t at = 0; at <= pieces.size() && !pieces.empty(); ++at) {
            const std::u16string text = at < pieces.size() ? textOf(pieces[at].get()) : u",";
            depth += int(text == u"(" || text == u"[" || text == u"{") -
                     int(text == u")" || text == u"]" || text == u"}");
            if (text != u"," || depth > 0)
                continue;
            given.push_back(read(pieces.subspan(start, at - start)));
            start = at + 1;
        }
        return given;
    }

    IsMaximaFunction const& isFunction;
};

bool isLineBreak(ExprRef const& box)
{
    return isToken(box, u"\n") || isToken(box, u"\uF3A3");
}

}

std::vector<ExprRef> ReadMaximaFormulas(ExprObject const* boxes, IsMaximaFunction const& isFunction)
{
    while (boxes->hasHead("BoxData") || boxes->hasHead("FormBox") || boxes->hasHead("StyleBox"))
        boxes = boxes->part(1);
    std::vector<ExprRef> pieces, formulas;
    if (boxes->isList())
        for (ExprRef const& line : ArgumentsOf(boxes)) {
            if (!pieces.empty())
                pieces.push_back(MakeStringExpr("\n"));
            addPieces(line.get(), pieces);
        }
    else
        addPieces(boxes, pieces);
    const FormulaReader reader(isFunction);
    for (auto start = pieces.begin(); start != pieces.end();) {
        const auto end = std::find_if(start, pieces.end(), isLineBreak);
        if (end != start)
            formulas.push_back(reader.read({start, end}));
        start = end == pieces.end() ? end : end + 1;
    }
    return formulas;
}
