// What formulas are worth that somebody builds up by keys, and what was meant: the same steps done on plain
// numbers.
#pragma once

#include "Boxes/BoxTree.h"
#include "Expressions/LexicalClass.h"
#include "Foundation/Text/UTF8.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace test {

// What is no arithmetic comes to something else for each name: a norm, an index, a call.
inline double some(std::string_view name, double value, double other = 0)
{
    const double mark = std::accumulate(name.begin(), name.end(), 0.0) / 1000;
    return (1 + mark) * value + 0.7 * other + 3 * mark;
}

inline double valueOf(Box const& box);
inline constexpr char FirstName = 'n'; // whose value is 0

inline double valueOfRow(Box const& row)
{
    const int count = row.childCount();
    const auto sign = [&](int i) { return ToUTF8(StripPassThroughBoxes(row.child(i))->characters()); };
    const auto isOneOf = [&](int i, std::string_view signs) {
        return !sign(i).empty() && signs.find(sign(i)) != signs.npos;
    };
    if (count == 3 && sign(0) == "(")
        return valueOf(*row.child(1));
    if (count == 3 && isOneOf(0, "|| ⌊ {"))
        return some(sign(0), valueOf(*row.child(1)));
    if (count == 4 && (sign(1) == "[" || sign(1) == "("))
        return some("f", valueOf(*row.child(2)));
    if (count == 2 && isOneOf(1, "! '"))
        return some(sign(1), valueOf(*row.child(0)));
    if (count == 2 && sign(0) == "ⅆ")
        return 1; // of an integral, which takes products as other sums do
    if (count == 2 && row.child(0)->getLexicalClass()->marked)
        return some("sum", valueOf(*row.child(1)));
    const int first = sign(0) == "-";
    double value = valueOf(*row.child(first)) * (first ? -1 : 1);
    for (int i = first + 1; i + 1 < count; i += 2) {
        const double next = valueOf(*row.child(i + 1));
        value = sign(i) == "+"      ? value + next
                : sign(i) == "-"    ? value - next
                : sign(i) == "/"    ? value / next
                : isOneOf(i, "< ,") ? some(sign(i), value, next)
                                    : value * next;
    }
    return value;
}

inline double valueOf(Box const& around)
{
    Box const& box = *StripPassThroughBoxes(&around);
    const auto part = [&](int i) { return valueOf(*box.child(i)); };
    switch (box.typeNumber()) {
    case BoxTypeNumber::RowBox:
        return valueOfRow(box);
    case BoxTypeNumber::FractionBox:
        return part(0) / part(1);
    case BoxTypeNumber::SuperscriptBox:
        return std::pow(part(0), part(1));
    case BoxTypeNumber::SubsuperscriptBox:
        return some("SubscriptBox", std::pow(part(0), part(2)), part(1)); // typed one behind the other
    case BoxTypeNumber::SqrtBox:
        return std::sqrt(part(0));
    default:
        break;
    }
    if (box.childCount() == 0) {
        const std::string token = ToUTF8(box.characters());
        return token.size() == 1 && token[0] >= 'p' ? token[0] - FirstName
                                                    : std::strtod(token.c_str(), nullptr);
    }
    double value = part(0);
    for (int i = 1; i < box.childCount(); ++i)
        value = some(box.type().name, value, part(i));
    return value;
}

// The formula that is meant: operands, each with the sign before it.
struct Operand
{
    char sign;
    bool isSummed; // by a large sign that takes the whole product
    double value;
    int sum, start, end; // where they begin and end in the boxes
    bool isOpen = false; // its end is an operand for whatever follows: the x of ⅆx
};

// Without the sign that connects it with what stands before.
inline double valueOf(std::span<Operand const> formula)
{
    for (std::string_view const signs : {"<", "+-", "*/ "}) {
        if (signs == "*/ " && formula[0].isSummed) {
            std::vector<Operand> product(formula.begin(), formula.end());
            product[0].isSummed = false;
            return some("sum", valueOf(product));
        }
        for (std::size_t i = formula.size(); i-- > 1;) {
            if (signs.find(formula[i].sign) == signs.npos)
                continue;
            const double left = valueOf(formula.first(i)), right = valueOf(formula.subspan(i));
            switch (formula[i].sign) {
            case '<':
                return some("<", left, right);
            case '+':
                return left + right;
            case '-':
                return left - right;
            case '/':
                return left / right;
            default:
                return left * right;
            }
        }
    }
    return formula[0].value;
}

// With its sign, the minus of a - b + c, which is that of b alone, the sum is added to what stands before.
inline void takeSign(Operand& whole, std::vector<Operand>& taken)
{
    const bool isSum = std::ranges::any_of(taken.begin() + 1, taken.end(), [](Operand const& each) {
        return std::string_view("+-<").find(each.sign) != std::string_view::npos;
    });
    if (whole.sign != '-' || !isSum)
        return;
    whole.sign = '+';
    taken.insert(taken.begin(), {'+', false, 0, 0, 0, 0});
}

// Typed behind a sign; "#" is a digit.
inline constexpr struct
{
    char const* keys;
    double (*value)(double digit);
    bool isOpen = false;
} TypedOperands[] = {
    {R"("#")", [](double digit) { return digit; }},
    {R"("|#|")", [](double digit) { return some("|", digit); }},
    {R"("||#||")", [](double digit) { return some("||", digit); }},
    {R"("|-#|")", [](double digit) { return some("|", -digit); }},
    {R"("⌊#⌋")", [](double digit) { return some("⌊", digit); }},
    {R"("f[#]")", [](double digit) { return some("f", digit); }},
    {R"("f[#-1]")", [](double digit) { return some("f", digit - 1); }},
    {R"("f'[#]")", [](double digit) { return some("f", digit); }},
    {R"("{#,#+1}")", [](double digit) { return some("{", some(",", digit, digit + 1)); }},
    {R"("f[#,#]")", [](double digit) { return some("f", some(",", digit, digit)); }},
    {R"(Command-| "#+1" Right)", [](double digit) { return std::sqrt(digit + 1); }},
    {R"(Command-| "#+1" Command-% "3" Right)", [](double digit) { return some("RadicalBox", digit + 1, 3); }},
    {R"(Escape "diff" Escape "#")", [](double) { return 1.0; }, true},
    {R"("#" Command-_ "#" Right)", [](double digit) { return some("SubscriptBox", digit, digit); }},
    {R"("#'")", [](double digit) { return some("'", digit); }},
    {R"("#!")", [](double digit) { return some("!", digit); }},
    {"\"(#+1)\"", [](double digit) { return digit + 1; }},
};

// Around what is selected, or the last operand where nothing is.
struct Structure
{
    char const* keys;
    double (*value)(double value, double digit);
    bool needsSelection = false;
};

inline constexpr Structure Structures[] = {
    {R"(Command-/ "#")", [](double value, double digit) { return value / digit; }},
    {R"(Command-^ "2")", [](double value, double) { return value * value; }},
    {R"(Command-_ "#")", [](double value, double digit) { return some("SubscriptBox", value, digit); }},
    {R"(Command-& "#")", [](double value, double digit) { return some("OverscriptBox", value, digit); }},
    {R"(Command-$ "#")", [](double value, double digit) { return some("UnderscriptBox", value, digit); }},
    {R"(Command-' "#")", [](double value, double digit) { return some("GridBox", value, digit); }},
    {R"(Command-|)", [](double value, double) { return std::sqrt(value); }, true},
    {R"(!CellParenthesize)", [](double value, double) { return value; }, true},
};

}
