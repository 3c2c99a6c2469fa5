#include "QuorKernel/InputFaults.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/Links/LinkStrings.h"
#include "Foundation/Text/UTF8.h"
#include "QuorKernel/IndexedLetters.h"
#include "QuorKernel/Kernel.h"
#include "QuorKernel/Remarks.h"
#include "QuorKernel/SchoolNotation.h"
#include "QuorKernel/Sentences.h"

#include <algorithm>
#include <cctype>
#include <cstring>
#include <ranges>
#include <span>

namespace {

constexpr std::string_view shortNameMark = "\uF764";

// The same place in the text as it was typed. The reader of text gets Subscript[x,1] for x_1, which is
// longer.
int placeAsWritten(std::string_view written, int place)
{
    const auto ends = std::views::iota(std::size_t(0), written.size());
    const auto end = std::ranges::partition_point(
        ends, [&](std::size_t size) { return CharacterCount(WithIndices(written.substr(0, size))) < place; });
    return CharacterCount(written.substr(0, std::size_t(end - ends.begin())));
}

// Signs of books and other programs that mean nothing here, and what to write instead.
struct OtherSign
{
    std::string_view sign;
    Sentence wayOn;
};
constexpr OtherSign otherSigns[] = {
    // Products of matrices, factorials, integrals and derivatives.
    {".", WayToAlgebraSystem},
    {"!", WayToAlgebraSystem},
    {"'", WayToAlgebraSystem},
    {IntegralSign, WayToAlgebraSystem},
    {"\u2202", WayToAlgebraSystem},
    {"d", WayToAlgebraSystem},
    {DifferentialSign, WayToAlgebraSystem},
    {"**", "A power is written x^2."},
    {"_", "An index stands behind a name: x_1."},
    {":", "A quotient is written 16/4, and a name is given its value by =, as in a = 5."},
    {"|", "A point has braces and commas: {1, 2, 3}."},
    {"\u00B1", "A value with its error is written Around(3.2, 0.1)."},
    {"\u2207", "Its products are written grad(f, {x, y}), div(F, {x, y}) and curl(F, {x, y})."},
};

bool isAmount(std::u16string_view name)
{
    return name.size() > 1 && std::u16string_view(u"$\u20AC\u00A3\u00A5").find(name[0]) != name.npos &&
           name.find_first_not_of(u"0123456789", 1) == name.npos;
}

bool isInWord(char c)
{
    return std::isalnum(static_cast<unsigned char>(c)) || c == '$' || c == '.' || c == '`';
}

// As for a spreadsheet, or a pocket calculator.
bool hasSignOfResult(std::string_view source)
{
    return WithoutBlanksBefore(source).starts_with('=') || WithoutBlanksBehind(source).ends_with('=');
}

// Where a list begins as other languages write it, with a bracket that calls nothing.
std::size_t bracketOfList(std::string_view source)
{
    constexpr std::string_view beforeOperands = "=({,;+-*/^<>\n";
    char last = '\n';
    for (std::size_t at = 0; at < source.size(); ++at) {
        const std::size_t behind = BehindText(source, at);
        if (source[at] == '[' && beforeOperands.find(last) != beforeOperands.npos)
            return at;
        if (source[at] != ' ')
            last = source[at];
        at = std::max(behind, at + 1) - 1;
    }
    return source.npos;
}

// The name before the round bracket that is open at this place; empty where it has none.
std::string_view nameOfOpenBracket(std::string_view source, std::size_t place)
{
    int depth = 0;
    while (place > 0 && (source[--place] != '(' || depth > 0))
        depth += (source[place] == ')') - (source[place] == '(');
    return source[place] == '(' ? NameBefore(source.substr(0, place)) : std::string_view();
}

// The first comma that stands in round brackets, which list nothing.
std::size_t commaInRoundBrackets(std::string_view source)
{
    std::string open;
    for (std::size_t at = 0; at < source.size(); ++at) {
        const std::size_t behind = BehindText(source, at);
        if (source[at] == ',' && open.ends_with('('))
            return at;
        if (behind == at && std::string_view("([{").find(source[at]) != std::string_view::npos)
            open += source[at];
        else if (!open.empty() && std::string_view(")]}").find(source[at]) != std::string_view::npos)
            open.pop_back();
        at = std::max(behind, at + 1) - 1;
    }
    return source.npos;
}

// How both are written: what was probably meant, and the product that stands there.
std::string eitherWay(std::string_view typed, std::string_view meant, std::string_view product)
{
    return Told("{1} is written {2}, and the product {3}.", {typed, meant, product});
}

// 2.5e-3 and 5e3 are meant as numbers, and would be products. Blanks make them what they are.
void refuseExponent(std::string_view source, std::size_t letter)
{
    const std::string_view number = NumberBefore(source.substr(0, letter));
    if (number.empty() || source[letter - 1] == ' ')
        return;
    std::string_view power = source.substr(letter + 1), sign;
    if (const std::string_view rest = WithoutBlanksBefore(power);
        rest.starts_with('-') || rest.starts_with('+')) {
        sign = rest.substr(0, 1);
        power = WithoutBlanksBefore(rest.substr(1));
    }
    const std::size_t length = std::min(power.find_first_not_of("0123456789"), power.size());
    if (length == 0 || (length < power.size() && isInWord(power[length])))
        return;
    const std::string digits(power.substr(0, length));
    const std::string typed = source[letter] + std::string(sign) + digits;
    throw SyntaxFault{CharacterCount(source.substr(0, letter)),
                      eitherWay(std::string(number) + typed,
                                std::string(number) + "*^" + (sign == "-" ? "-" : "") + digits,
                                std::string(number) + "*" + typed)};
}

// So is 3x10^8, and x10 would be a name.
void refusePowerOfTen(std::string_view source, std::size_t sign)
{
    const std::string number(NumberBefore(source.substr(0, sign)));
    const std::string_view behind = source.substr(sign);
    if (!number.empty() && source[sign - 1] != ' ' && behind.starts_with(TimesTen) &&
        WithoutBlanksBefore(behind.substr(TimesTen.size())).starts_with('^'))
        throw SyntaxFault{CharacterCount(source.substr(0, sign)),
                          eitherWay(number + "x10", number + "*10", number + "*x10")};
}

// 0xFF and 0b101 are meant as numbers, and would be 0.
void refuseNumberOfBase(std::string_view source, std::size_t letter)
{
    constexpr struct
    {
        char letter;
        std::string_view base, digits;
    } bases[] = {{'b', "2", "01"}, {'o', "8", "01234567"}, {'x', "16", "0123456789abcdefABCDEF"}};
    auto const* const meant =
        std::ranges::find_if(bases, [&](auto const& row) { return row.letter == source[letter]; });
    if (meant == std::end(bases) || NumberBefore(source.substr(0, letter)) != "0" ||
        source[letter - 1] == ' ')
        return;
    const std::string_view behind = source.substr(letter + 1);
    const std::string digits(behind.substr(0, behind.find_first_not_of(meant->digits)));
    if (digits.empty() || (digits.size() < behind.size() && isInWord(behind[digits.size()])))
        return;
    const std::string typed = source[letter] + digits;
    throw SyntaxFault{CharacterCount(source.substr(0, letter)),
                      eitherWay("0" + typed, std::string(meant->base) + "^^" + digits, "0*" + typed)};
}

// 25% is meant as a quarter and n % 2 as a remainder, and both would be products with the last result.
void refusePercent(std::string_view source, std::size_t sign)
{
    const std::string_view before = WithoutBlanksBehind(source.substr(0, sign));
    const std::string number(NumberBefore(before));
    const bool endsWord = !before.empty() && isInWord(before.back()) && !before.ends_with('.');
    if (number.empty() && !endsWord && !before.ends_with(')') && !before.ends_with(']'))
        return;
    const std::string_view behind = WithoutBlanksBefore(source.substr(sign + 1));
    const bool isRemainder = !behind.empty() && (isInWord(behind.front()) || behind.starts_with('('));
    throw SyntaxFault{
        CharacterCount(source.substr(0, sign)),
        number.empty() ? Told("A remainder is written Mod[7, 2], and the product with the last result "
                              "has a sign: 7*%.")
        : isRemainder
            ? Told("{1}% is written {1}/100, and a remainder Mod[7, 2].", {number})
            : Told("{1}% is written {1}/100, and the product with the last result {1}*%.", {number})};
}

// 12 000 and 12'000 are meant as numbers, and 2 500 would be a product. Nothing for any other two texts.
std::string faultOfDigitGroup(std::string_view before, std::string_view behind)
{
    constexpr std::size_t most = 3;
    const std::string rest(behind.substr(0, behind.find_first_not_of("0123456789")));
    before = WithoutBlanksBehind(before);
    const bool hasMark = before.ends_with('\'');
    if (hasMark)
        before.remove_suffix(1);
    const std::string number(NumberBefore(before));
    if (rest.size() != most || number.empty() || number.size() > most || number.find('.') != number.npos)
        return {};
    return hasMark ? Told("{1} is written {2}.", {number + "'" + rest, number + rest})
                   : eitherWay(number + " " + rest, number + rest, number + "*" + rest);
}

// So are 1.000.000 and 17.3.26, and R1250.00 as an amount: what begins with a point would be another factor.
std::string faultOfSecondPoint(std::string_view before, std::string_view behind)
{
    before = WithoutBlanksBehind(before);
    const std::string rest(behind.substr(0, behind.find_first_not_of("0123456789", 1)));
    const std::string number(NumberBefore(before));
    if (rest.size() > 1 && number.find('.') != number.npos)
        return Told("A number has one point, unlike {1}. The product is written {2}.",
                    {number + rest, number + "*" + rest});
    const std::string name(NameBefore(before)), amount(name.substr(name.find_last_not_of("0123456789") + 1));
    const bool isNumber = before.substr(0, before.size() - name.size()).ends_with("^^"); // 16^^A1.8
    if (rest.size() == 1 || amount.empty() || isNumber || !before.ends_with(name) ||
        name.starts_with(OperandPrefix))
        return {};
    const std::string typed = UnicodeToLinkText(FromUTF8(name));
    return eitherWay(typed + rest, amount + rest, typed + "*" + rest);
}

// That of a number in two pieces, the second of which can also stand above a line or be raised.
std::string faultOfPieces(std::string_view before, std::string_view behind)
{
    return behind.starts_with('.') ? faultOfSecondPoint(before, behind) : faultOfDigitGroup(before, behind);
}

void examineMixedNumberAt(std::string_view source, std::size_t fraction)
{
    const auto numberIn = [](std::string_view text) {
        return text.substr(0, text.find_first_not_of("0123456789."));
    };
    const std::string_view above = numberIn(source.substr(fraction)),
                           line = WithoutBlanksBefore(source.substr(fraction + above.size()));
    if (line.starts_with('/'))
        ExamineMixedNumber(source.substr(0, fraction), above, numberIn(WithoutBlanksBefore(line.substr(1))),
                           CharacterCount(source.substr(0, fraction)));
}

// What stands for no character stays between its marks, which would be factors.
void refuseShortName(std::string_view source, std::size_t mark)
{
    const std::size_t start = mark + shortNameMark.size(), end = source.find(shortNameMark, start);
    std::string name(source.substr(start, end == source.npos ? end : end - start));
    std::erase(name, ' ');
    throw SyntaxFault{
        CharacterCount(source.substr(0, mark)),
        end == source.npos
            ? Told("Esc was pressed only once, or no character has this short name.")
            : Told("No character has the short name {1}.", {UnicodeToLinkText(FromUTF8(name))})};
}

}

int CharacterCount(std::string_view utf8)
{
    return int(std::ranges::count_if(utf8, [](char c) { return (c & 0xC0) != 0x80; }));
}

int PositionOf(std::string_view what, std::string_view source)
{
    std::size_t at = 0;
    while (at < source.size() && !source.substr(at).starts_with(what)) {
        const std::size_t behind = BehindText(source, at);
        at = behind > at ? behind : at + 1;
    }
    return CharacterCount(source.substr(0, at));
}

void RefuseSign(std::string_view what, std::string_view source)
{
    const int place = placeAsWritten(source, PositionOf(what, WithIndices(source))); // the _ of x_1 is none
    if (what == "\u221A")
        throw SyntaxFault{place, Told("Brackets tell how far a root goes: √(x^2).")};
    auto const* const other = std::ranges::find(otherSigns, what, &OtherSign::sign);
    const bool isOther = other != std::end(otherSigns);
    if (isOther && other->wayOn == WayToAlgebraSystem && Kernel::running().algebra.isInstalled()) {
        const std::string derivative = Told("The derivative of a sum has brackets: d(x^2 + x)/dx.") + ' ';
        throw SyntaxFault{place,
                          (what == IntegralSign ? "" : derivative) + Told("An integral ends with its dx.")};
    }
    const std::string unknown = Told("The calculator knows no \"{1}\".", {UnicodeToLinkText(FromUTF8(what))});
    throw SyntaxFault{place, isOther ? unknown + ' ' + Told(other->wayOn) : unknown};
}

void ExamineAmount(std::u16string const& name, std::string_view source)
{
    if (!isAmount(name))
        return;
    const std::string amount = ToUTF8(name);
    const std::size_t digits = amount.find_first_of("0123456789");
    const std::string sign = amount.substr(0, digits);
    throw SyntaxFault{PositionOf(sign, source),
                      Told("{1} is taken for a name. The amount is written {2} {3}.",
                           {UnicodeToLinkText(FromUTF8(amount)), amount.substr(digits),
                            UnicodeToLinkText(FromUTF8(sign))})};
}

std::string_view NumberBefore(std::string_view source)
{
    source = WithoutBlanksBehind(source);
    const std::string_view number = source.substr(source.find_last_not_of("0123456789.") + 1);
    source.remove_suffix(number.size());
    const bool isNumber = number.find_first_not_of('.') != number.npos;
    const bool isOfName = !source.empty() && (isInWord(source.back()) || source.back() == '_');
    return isNumber && !isOfName ? number : std::string_view();
}

void RefuseCall(ExprObject const* head, std::string_view source)
{
    const auto callsValue = [source](std::size_t bracket) {
        const std::string_view before = WithoutBlanksBehind(source.substr(0, bracket));
        const std::string_view word = before.substr(before.rfind(' ') + 1);
        return before.ends_with(')') || word.starts_with(OperandPrefix) ||
               !NumberBefore(source.substr(0, bracket)).empty();
    };
    std::size_t bracket = source.find('[', 1);
    while (bracket != source.npos && !callsValue(bracket))
        bracket = source.find('[', bracket + 1);
    const std::size_t beforeNumber = source.find_last_not_of(" -.0123456789", bracket - 1);
    const bool isPower =
        head->isCallOf(Symbol::Power) || (beforeNumber != source.npos && source[beforeNumber] == '^');
    if (bracket == source.npos)
        throw SyntaxFault{
            PositionOf("//", source),
            Told("A function stands behind //. A remark is written (* like this *), and the whole part "
                 "of a quotient Floor[7/2].")};
    throw SyntaxFault{
        CharacterCount(source.substr(0, bracket)),
        isPower ? Told("A power stands behind the brackets: Sin[x]^2. The inverse function is ArcSin[x].")
                : Told("Square brackets call functions. A product has round ones: 2*(3 + 4).")};
}

void RefuseRest(std::string_view written, std::string_view source, std::span<ExprRef const> operands,
                int place)
{
    place = placeAsWritten(source, place);
    if (const std::size_t bracket = bracketOfList(written); bracket != written.npos)
        throw SyntaxFault{CharacterCount(written.substr(0, bracket)),
                          Told("A list has braces: {8.4, 8.5}. Square brackets call functions: f[x].")};
    std::size_t comma = commaInRoundBrackets(source);
    if (comma != source.npos)
        place = CharacterCount(source.substr(0, comma));
    else
        comma = source.find(',');
    while (comma != source.npos && CharacterCount(source.substr(0, comma)) < place)
        comma = source.find(',', comma + 1);
    const bool isThere = comma != source.npos && CharacterCount(source.substr(0, comma)) == place;
    const std::string_view name = isThere ? nameOfOpenBracket(source, comma) : "";
    if (const std::string typed = NameAsTyped(name, operands); typed.size() > 1)
        throw SyntaxFault{PositionOf(name, source), TextOnUnknownFunction(typed)};
    throw SyntaxFault{place,
                      isThere ? Told("There is no place for a comma here. A list has braces, {1, 2}, a "
                                     "function square brackets, f[1, 2], and a number a point: 3.5.")
                      : source.find('|') != source.npos && source.find("||") == source.npos
                          ? Told("An absolute value is written Abs[x], and the length of a vector Norm[v].")
                      : hasSignOfResult(source)
                          ? Told("The expression is incomplete. A result needs no =, only Shift-Return.")
                          : Told("The expression is incomplete, or cannot be read here.")};
}

bool BeginsExponent(std::string_view token)
{
    return (token.starts_with('e') || token.starts_with('E')) &&
           token.find_first_not_of("0123456789", 1) == token.npos;
}

bool IsWholeNumber(std::string_view token)
{
    return !token.empty() && token.find_first_not_of("0123456789") == token.npos;
}

void ExamineMixedNumber(std::string_view before, std::string_view above, std::string_view below, int place)
{
    const std::string number(NumberBefore(before));
    const auto isLess = [](std::string_view a, std::string_view b) {
        return a.size() == b.size() ? a < b : a.size() < b.size();
    };
    if (!IsWholeNumber(number) || !IsWholeNumber(above) || !IsWholeNumber(below) || !isLess(above, below))
        return;
    before = WithoutBlanksBehind(before);
    before = WithoutBlanksBehind(before.substr(0, before.size() - number.size()));
    if (before.ends_with('^') || before.ends_with('/'))
        return;
    const std::string fraction = std::string(above) + '/' + std::string(below);
    throw SyntaxFault{place,
                      eitherWay(number + " " + fraction, number + "+" + fraction, number + "*" + fraction)};
}

void ExamineSource(std::string_view source)
{
    for (std::size_t at = 0; at < source.size(); ++at) {
        const std::size_t behind = BehindText(source, at);
        if (behind > at)
            at = behind - 1;
        else if (source[at] == 'e' || source[at] == 'E')
            refuseExponent(source, at);
        else if (source[at] == '%')
            refusePercent(source, at);
        else if (std::isalpha(static_cast<unsigned char>(source[at]))) {
            refusePowerOfTen(source, at);
            refuseNumberOfBase(source, at);
        } else if (source.substr(at).starts_with(shortNameMark))
            refuseShortName(source, at);
        else if (source[at] == '.' || (at > 0 && std::isdigit(static_cast<unsigned char>(source[at])) &&
                                       !isInWord(source[at - 1]))) {
            if (std::string fault = faultOfPieces(source.substr(0, at), source.substr(at)); !fault.empty())
                throw SyntaxFault{CharacterCount(source.substr(0, at)), std::move(fault)};
            examineMixedNumberAt(source, at);
        }
    }
}

bool HoldsSentence(std::string_view source)
{
    if (source.find_first_of("[\"") != source.npos || source.find("(*") != source.npos ||
        source.find(shortNameMark) != source.npos)
        return false;
    constexpr int fewestWords = 3;
    int words = 0;
    std::size_t length = 0;
    for (std::size_t at = 0; at <= source.size() && words < fewestWords; ++at) {
        const unsigned char next = at < source.size() ? source[at] : ' ';
        if (std::isalpha(next) || next == '\'' || next >= 0x80) {
            length += (next & 0xC0) != 0x80; // in characters: neither ∫ nor α is a word
            continue;
        }
        words = next == ' ' ? words + (length > 1) : 0;
        length = 0;
    }
    return words >= fewestWords;
}
