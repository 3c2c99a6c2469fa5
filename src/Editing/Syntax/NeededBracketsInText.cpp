// What is put into text keeps its value there. Nobody knows the language, but numbers, names, calls and sums
// look alike in all of them.
#include "Editing/Syntax/LexToken.h"
#include "Editing/Syntax/NeededBrackets.h"
#include "Expressions/LexicalClass.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Resources/CharacterSyntax.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace {

constexpr std::u16string_view OpeningBrackets = u"([{\u230A\u2308", ClosingBrackets = u")]}\u230B\u2309";

bool isWordCharacter(char16_t c)
{
    return IsASCIILetter(c) || IsASCIIDigit(c) || c == u'_' || c == u'.' || c == u'%' || c == u'$' ||
           (c > u'\x7F' && !LexicalClassFor(c) && !IsWholeName(c));
}

// Behind the bracket that closes this one; npos when none does.
std::size_t behindBracket(std::u16string_view text, std::size_t place)
{
    int depth = 0;
    for (; place < text.size(); ++place) {
        depth += int(OpeningBrackets.find(text[place]) != text.npos);
        depth -= int(ClosingBrackets.find(text[place]) != text.npos);
        if (depth == 0)
            return place + 1;
    }
    return text.npos;
}

// Of the decimal number that it begins with. Only 0 has letters that belong to it, as in 0x1F.
std::size_t numberLength(std::u16string_view text)
{
    const std::size_t digits = std::min(text.find_first_not_of(u"0123456789."), text.size());
    const std::u16string_view number = text.substr(0, digits), rest = text.substr(digits);
    const std::size_t exponent = digits > 0 ? ExponentLength(number, rest) : 0;
    const bool goesOn = rest.starts_with(u'_') || (number == u"0" && !rest.empty() && IsASCIILetter(rest[0]));
    return exponent == 0 && goesOn ? 0 : digits + exponent;
}

// Of the number or name that it begins with: 2x is a number and a name.
std::size_t wordLength(std::u16string_view text)
{
    if (!text.empty() && IsWholeName(text[0]))
        return 1;
    const std::size_t number = numberLength(text);
    return number > 0 ? number : std::size_t(std::ranges::find_if_not(text, isWordCharacter) - text.begin());
}

bool isCalculation(std::u16string_view text);

// A number, a name, a string, a call, or something in brackets.
bool isOneOperand(std::u16string_view text)
{
    constexpr std::u16string_view calls = u"([{";
    if (text.starts_with(u'"'))
        return text.find(u'"', 1) == text.size() - 1;
    std::size_t place = wordLength(text);
    if (numberLength(text) > 0)
        return place == text.size(); // which nobody calls
    if (place == 0 && !text.empty() && OpeningBrackets.find(text[0]) != text.npos)
        place = behindBracket(text, 0);
    // What is calculated is no function: (x+1)(x-1) are two.
    const bool isValue =
        place != text.npos && place > 1 && text[0] == u'(' && isCalculation(text.substr(1, place - 2));
    if (place == text.npos || (isValue && text.substr(place).starts_with(u'(')))
        return false;
    // Derivatives are called, too.
    if (place > 0)
        place = std::min(text.find_first_not_of(u'\'', place), text.size());
    while (place < text.size() && calls.find(text[place]) != text.npos)
        place = behindBracket(text, place);
    return place == text.size();
}

// With the quotes that keep it from being evaluated, and the signs behind it: 'diff(y,x), n!, y', 5%, 5°30′
bool isOperandWithSigns(std::u16string_view text)
{
    constexpr std::u16string_view signs = u"!'%\u2030\u00B0\u2032\u2033", digits = u"0123456789";
    text.remove_prefix(std::min(text.find_first_not_of(u'\''), text.size()));
    const std::u16string_view operand = text.substr(0, text.find_last_not_of(signs) + 1);
    if (operand.empty())
        return !text.empty() && isOneOperand(text);
    const std::u16string_view before = operand.substr(0, operand.find_last_not_of(digits) + 1);
    const bool hasMinutes = operand.size() < text.size() && before.ends_with(u'\u00B0');
    return hasMinutes ? isOperandWithSigns(before) : isOneOperand(operand);
}

std::u16string_view withoutBlanks(std::u16string_view text)
{
    text.remove_prefix(std::min(text.find_first_not_of(u' '), text.size()));
    return text.substr(0, text.find_last_not_of(u' ') + 1);
}

// How tightly operators bind that look alike in all languages.
enum Binding
{
    NoOperator,
    Separator,
    Or,
    And,
    Not,
    Relation,
    Sum,
    Product,
    Power,
    Call,
    Nothing // binds as tightly
};

Binding bindingOf(std::u16string_view sign)
{
    constexpr std::pair<std::u16string_view, Binding> signs[] = {
        {u",;:", Separator}, {u"=<>&|#", Relation}, {u"+-", Sum}, {u"*/", Product}};
    if (sign == u"**" || sign == u"^")
        return Power;
    const auto* const found = std::ranges::find_if(
        signs, [=](auto const& each) { return each.first.find(sign) != each.first.npos; });
    return sign.empty() || found == std::end(signs) ? NoOperator : found->second;
}

Binding bindingOfWord(std::u16string_view word)
{
    return word == u"or" ? Or : word == u"and" ? And : word == u"not" ? Not : NoOperator;
}

std::u16string_view lastWord(std::u16string_view text)
{
    const auto length = std::find_if_not(text.rbegin(), text.rend(), isWordCharacter) - text.rbegin();
    return text.substr(text.size() - std::size_t(length));
}

std::u16string_view firstSign(std::u16string_view text)
{
    return text.substr(0, text.starts_with(u"**") ? 2 : 1);
}

std::u16string_view lastSign(std::u16string_view text)
{
    return text.substr(text.size() - std::min<std::size_t>(text.ends_with(u"**") ? 2 : 1, text.size()));
}

// Of the operators outside of brackets the one that binds least. Words between operands are some, too.
Binding loosestIn(std::u16string_view text)
{
    Binding loosest = Call;
    bool isBehindOperand = false, isApart = false;
    while (!text.empty()) {
        std::size_t length = wordLength(text);
        bool isWord = length > 0 && !IsWholeName(text[0]);
        if (OpeningBrackets.find(text[0]) != text.npos) {
            length = behindBracket(text, 0);
        } else if (text[0] == u'"') {
            length = text.find(u'"', 1) + 1;
            isWord = true;
        }
        const bool isOperand = length > 0;
        const std::u16string_view sign = firstSign(text);
        const Binding ofWord = bindingOfWord(text.substr(0, length));
        const Binding binding = ofWord != NoOperator ? ofWord
                                : !isOperand         ? bindingOf(sign)
                                : isWord             ? Relation
                                : isApart            ? Product // b^2 (a+b)
                                                     : NoOperator;
        if ((isBehindOperand || ofWord == Not) && binding != NoOperator)
            loosest = std::min(loosest, binding);
        isBehindOperand = isOperand || (isBehindOperand && binding == NoOperator);
        isApart = text[0] == u' ';
        text.remove_prefix(std::min(isOperand ? length : sign.size(), text.size()));
    }
    return loosest;
}

bool isCalculation(std::u16string_view text)
{
    const Binding loosest = loosestIn(text);
    return loosest == Sum || loosest == Product || loosest == Power;
}

constexpr std::u16string_view Bars = u"|\u2016";
constexpr char16_t ClosingBar = u'\u230B'; // as a bracket

bool expectsOperandBehind(std::u16string_view text)
{
    constexpr std::u16string_view ends = u"\n\r$";
    text = withoutBlanks(text);
    if (text.empty() || ends.find(text.back()) != text.npos ||
        OpeningBrackets.find(text.back()) != text.npos || bindingOf(lastSign(text)) != NoOperator)
        return true;
    LexicalClass const* const info = text.back() > u'\x7F' ? LexicalClassFor(text.back()) : nullptr;
    return info && info->expectsOperandAfter();
}

// Whether the next bars on this level stand right behind an operand, and before none.
bool barsEndOperand(std::u16string_view text)
{
    int depth = 0;
    for (std::size_t place = 0; place < text.size() && depth >= 0; ++place) {
        const char16_t c = text[place];
        depth += int(OpeningBrackets.find(c) != text.npos) - int(ClosingBrackets.find(c) != text.npos);
        if (depth != 0 || Bars.find(c) == text.npos)
            continue;
        const std::u16string_view behind =
            text.substr(std::min(text.find_first_not_of(c, place), text.size()));
        return place > 0 && text[place - 1] != u' ' && !expectsOperandBehind(text.substr(0, place)) &&
               (behind.empty() ||
                !(isWordCharacter(behind[0]) || OpeningBrackets.find(behind[0]) != text.npos));
    }
    return false;
}

// What strings and comments say connects and closes nothing: there are only letters in them.
std::u16string withoutQuotedSigns(std::u16string_view code)
{
    std::u16string text(code);
    std::u16string_view end; // of what is quoted
    for (std::size_t place = 0; place < text.size(); ++place) {
        const std::u16string_view rest = code.substr(place);
        const bool isString = end == u"\"", endsLine = rest[0] == u'\n' || rest[0] == u'\r';
        if (end.empty()) {
            end = rest[0] == u'"'           ? u"\""
                  : rest.starts_with(u"(*") ? u"*)"
                  : rest.starts_with(u"/*") ? u"*/"
                                            : u"";
            place += std::size_t(end.size() > 1);
        } else if (rest.starts_with(end) || (isString && endsLine)) {
            place += std::size_t(end.size() > 1);
            end = {};
        } else if (!endsLine) {
            text[place] = u'x';
            if (isString && rest[0] == u'\\' && rest.size() > 1)
                text[++place] = u'x';
        }
    }
    return text;
}

// Bars open where an operand is expected, and close behind one. Brackets as long as they are say which is
// which: ||x|| becomes ⌊⌊x⌋⌋. Others are operators.
std::u16string withBarsAsBrackets(std::u16string_view code)
{
    std::u16string text = withoutQuotedSigns(code);
    std::u16string open; // brackets and bars
    for (std::size_t place = 0; place < text.size(); ++place) {
        const char16_t c = text[place];
        if (OpeningBrackets.find(c) != text.npos)
            open += c;
        else if (ClosingBrackets.find(c) != text.npos && !open.empty())
            open.pop_back();
        if (Bars.find(c) == text.npos)
            continue;
        const std::size_t end = std::min(text.find_first_not_of(c, place), text.size());
        const bool isBehindOperand = !expectsOperandBehind({text.data(), place});
        if (isBehindOperand && open.ends_with(c)) {
            open.pop_back();
            text[place] = ClosingBar;
        } else if (!isBehindOperand || barsEndOperand(code.substr(end))) {
            open += c;
            text[place] = u'\u230A';
        } else {
            place = end - 1;
        }
    }
    return text;
}

bool isSigned(std::u16string_view text)
{
    return text.starts_with(u'-') || text.starts_with(u'+');
}

// Complete by itself. Anything else has operators for what stands beside it, or would close its brackets.
bool isFormula(std::u16string_view text)
{
    int depth = 0;
    for (const char16_t c : text) {
        depth += int(OpeningBrackets.find(c) != text.npos);
        depth -= int(ClosingBrackets.find(c) != text.npos);
        if (depth < 0 || (depth == 0 && (c == u',' || c == u';' || c == u'\n')))
            return false;
    }
    return depth == 0 && (isSigned(text) || bindingOf(firstSign(text)) == NoOperator) &&
           bindingOf(lastSign(text)) == NoOperator;
}

bool cutsWord(std::u16string_view text, int start, int end)
{
    const auto isInWord = [text](int place) {
        return place > 0 && place < int(text.size()) &&
               JoinWords(text[std::size_t(place) - 1], text[std::size_t(place)]);
    };
    return start < end && (isInWord(start) || isInWord(end));
}

// What stands beside a part of a text leaves it whole when that binds at least as tightly.
struct Reach
{
    Reach(std::u16string_view text, int start, int end)
    {
        const std::u16string_view left = text.substr(0, std::size_t(start)),
                                  right = text.substr(std::size_t(end));
        const std::u16string_view leftWords = withoutBlanks(left), rightWords = withoutBlanks(right);
        if (!leftWords.empty() && !leftWords.ends_with(u"*/")) {
            const char16_t last = leftWords.back();
            isBehindOperand = isWordCharacter(last) || IsWholeName(last) || isAmong(last, ClosingBrackets);
            const bool takesOne = last == u'-' || last == u'/';
            before = bindingOf(lastSign(leftWords)) + int(takesOne);
            isBehindWord = isWordCharacter(last) && left.ends_with(u' ');
            if (isBehindWord)
                before = bindingOfWord(lastWord(leftWords));
            if (before == NoOperator && !isAmong(last, OpeningBrackets) && !isBehindWord)
                before = Nothing;
        }
        if (!rightWords.empty() && !rightWords.starts_with(u"/*")) {
            const char16_t first = rightWords.front();
            const Binding binding =
                rightWords.starts_with(u"!=") ? Relation : bindingOf(firstSign(rightWords));
            behind = binding == Power ? Call : binding;
            isBeforeWord = isWordCharacter(first) && first != u'$' && right.starts_with(u' ');
            if (isBeforeWord)
                behind = bindingOfWord(rightWords.substr(0, wordLength(rightWords)));
            if (behind == NoOperator && !isAmong(first, ClosingBrackets) && !isBeforeWord)
                behind = Nothing;
        }
    }

    bool leavesWhole(Binding inside) const { return before <= inside && behind <= inside; }
    // Of a sum or product that begins with a sign.
    bool takesSign() const { return before >= Sum || behind > Product; }

    int before = NoOperator, behind = NoOperator;
    bool isBehindOperand = false;
    // These can be operators, as in "a and b", or factors.
    bool isBehindWord = false, isBeforeWord = false;

private:
    // What ends a line or a statement ends the formula, too.
    static bool isAmong(char16_t c, std::u16string_view brackets)
    {
        return c == u'\n' || c == u'\r' || c == u'$' || brackets.find(c) != brackets.npos;
    }
};

}

std::u16string_view LastOperandOf(std::u16string_view code)
{
    LexicalClass const* const last = code.empty() ? nullptr : LexicalClassFor(code.back());
    if (last && HasOwnScripts(*last, code.substr(code.size() - 1)))
        return code.substr(code.size() - 1); // limits belong to the ∑ of 2∑ alone
    const std::u16string text = withBarsAsBrackets(code);
    std::size_t behindNumber = 0;
    for (std::size_t start = 0; start < text.size(); ++start) {
        const bool isInWord = start > 0 && isWordCharacter(text[start - 1]) && !IsWholeName(text[start]);
        if (!isInWord)
            behindNumber = start + numberLength(std::u16string_view(text).substr(start));
        if ((!isInWord || start == behindNumber) &&
            isOperandWithSigns(std::u16string_view(text).substr(start)))
            return code.substr(start);
    }
    return {};
}

std::u16string_view LastQuotientOf(std::u16string_view text)
{
    std::size_t start = text.size() - LastOperandOf(text).size();
    while (start > 1 && start < text.size() && text[start - 1] == u'/') {
        const std::size_t length = LastOperandOf(text.substr(0, start - 1)).size();
        if (length == 0)
            break;
        start -= length + 1;
    }
    return text.substr(start);
}

bool BeginsWithPath(std::u16string_view text)
{
    return numberLength(text) == 0 && text.substr(0, wordLength(text)).find(u'.') != text.npos;
}

std::u16string_view InsideOpenBracket(std::u16string_view text)
{
    int depth = 0;
    for (std::size_t place = text.size(); place-- > 0;) {
        depth += int(ClosingBrackets.find(text[place]) != text.npos);
        depth -= int(OpeningBrackets.find(text[place]) != text.npos);
        if (depth < 0)
            return text.substr(place + 1);
    }
    return text;
}

std::u16string_view InsideOpenBar(std::u16string_view text)
{
    const std::u16string closed = withBarsAsBrackets(std::u16string(text) + u"x|");
    return closed.ends_with(ClosingBar)
               ? text.substr(text.size() - InsideOpenBracket({closed.data(), text.size()}).size())
               : text;
}

std::u16string_view LastEntryOf(std::u16string_view text)
{
    const std::u16string_view inside = InsideOpenBracket(text);
    if (inside.size() == text.size())
        return {};
    int depth = 0;
    std::size_t start = inside.size();
    for (; start > 0; --start) {
        const char16_t before = inside[start - 1];
        depth += int(ClosingBrackets.find(before) != text.npos);
        depth -= int(OpeningBrackets.find(before) != text.npos);
        if (depth == 0 && (before == u',' || before == u';'))
            break;
    }
    return inside.substr(std::min(inside.find_first_not_of(u' ', start), inside.size()));
}

bool JoinWords(char16_t before, char16_t behind)
{
    return isWordCharacter(before) && isWordCharacter(behind);
}

bool IsInString(std::u16string_view text, int place, std::u16string_view quotes)
{
    const std::u16string_view before = text.substr(0, std::size_t(place));
    char16_t open = 0;
    for (const char16_t c : before.substr(before.find_last_of(u"\n\r") + 1))
        if (open ? c == open : quotes.find(c) != quotes.npos)
            open = open ? 0 : c;
    return open != 0;
}

// The places within strings, which end in their line. Some languages also write a single quote in front of a
// name, which begins none.
static std::vector<bool> placesInStrings(std::u16string_view text, std::u16string_view quotes)
{
    std::vector<bool> isInString(text.size() + 1);
    for (std::size_t start = text.find_first_of(quotes); start != text.npos;
         start = text.find_first_of(quotes, start + 1)) {
        const char16_t ends[] = {text[start], u'\n', u'\r', 0};
        const std::size_t end = std::min(text.find_first_of(ends, start + 1), text.size());
        const bool isClosed = end < text.size() && text[end] == text[start];
        if (!isClosed && text[start] == u'\'')
            continue;
        std::fill(isInString.begin() + std::ptrdiff_t(start) + 1,
                  isInString.begin() + std::ptrdiff_t(end) + 1, true);
        start = end;
    }
    return isInString;
}

static bool isPart(std::u16string_view part, Reach const& reach)
{
    part = withoutBlanks(part);
    if (isSigned(part) && (reach.isBehindOperand || reach.behind > Product))
        return false;
    return isOneOperand(part) || reach.leavesWhole(loosestIn(part));
}

SurroundingCode::SurroundingCode(std::u16string_view code, bool isOtherLanguage)
    : code(code), isOtherLanguage(isOtherLanguage)
{}

void SurroundingCode::read()
{
    if (!isInString.empty())
        return;
    brackets = withBarsAsBrackets(code);
    isInString = placesInStrings(brackets, isOtherLanguage ? u"\"'" : u"\"");
}

std::u16string SurroundingCode::keepTogether(std::u16string_view text, int start, int end)
{
    const std::u16string formula = withBarsAsBrackets(withoutBlanks(text));
    std::u16string kept(text);
    if (formula.empty() || !isFormula(formula))
        return kept;
    // A name for another one stays as it is, whatever stands around: that can be long, and is not read.
    const auto partOf = [&](std::u16string_view around) {
        return around.substr(std::size_t(start), std::size_t(end - start));
    };
    if (isOneOperand(formula) && bindingOf(firstSign(partOf(code))) < Sum)
        return kept;
    read();
    if (cutsWord(brackets, start, end) || isInString[std::size_t(start)])
        return kept;
    Reach reach(brackets, start, end);
    Binding connects =
        reach.isBehindOperand && end - start > 1 ? bindingOf(firstSign(partOf(brackets))) : NoOperator;
    std::u16string sign;
    if (!isSigned(formula) && (connects == Sum || connects == Product)) {
        // It takes the place of a term or factor, whose sign is gone with it.
        sign = connects == Sum ? u'+' : u'*';
        reach = Reach(brackets, ++start, end);
        reach.before = std::exchange(connects, NoOperator);
    }
    const auto isReplacedWhole = [&] {
        if (connects != Sum)
            return isPart(partOf(brackets), reach);
        return isPart(partOf(brackets).substr(1), Reach(brackets, start + 1, end));
    };
    if (isOneOperand(formula) || (start < end && !isReplacedWhole()))
        return sign + kept;
    // A sign connects what comes with it.
    const bool isConnected = isSigned(formula) && reach.isBehindOperand && (start == end || connects == Sum);
    if (isConnected)
        reach.before = NoOperator;
    const Binding inside = loosestIn(formula);
    const bool isCompared = inside == Relation && (reach.before == Relation || reach.behind == Relation);
    const bool isBesideWord =
        (!isOtherLanguage || inside < Sum) && ((reach.isBehindWord && !isConnected) || reach.isBeforeWord);
    const bool isWhole = reach.leavesWhole(inside) && !isCompared && !isBesideWord &&
                         !(isSigned(formula) && reach.takesSign());
    return sign + (isWhole ? kept : (isConnected ? u"+(" : u"(") + kept + u')');
}

std::u16string KeptTogether(std::u16string_view text, std::u16string_view around, int start, int end,
                            bool isOtherLanguage)
{
    return SurroundingCode(around, isOtherLanguage).keepTogether(text, start, end);
}

bool IsArithmetic(std::u16string_view text)
{
    const std::u16string formula = withBarsAsBrackets(withoutBlanks(text));
    return isFormula(formula) && loosestIn(formula) >= Sum;
}

bool IsPart(std::u16string_view code, int start, int end)
{
    const std::u16string text = withBarsAsBrackets(code);
    return isPart({text.data() + start, std::size_t(end - start)}, Reach(text, start, end));
}

bool HasOneValue(std::u16string_view code, int start, int end)
{
    const std::u16string text = withBarsAsBrackets(code);
    constexpr std::u16string_view blanks = u" \n\r", ends = u";$";
    const std::size_t before = std::u16string_view(text.data(), std::size_t(start)).find_last_not_of(blanks),
                      behind = text.find_first_not_of(blanks, std::size_t(end));
    const bool isStatement = (before == text.npos || ends.find(text[before]) != ends.npos) &&
                             (behind == text.npos || ends.find(text[behind]) != ends.npos);
    int depth = 0;
    for (std::size_t place = std::size_t(start); place < std::size_t(end); ++place) {
        const char16_t c = text[place];
        depth += int(OpeningBrackets.find(c) != text.npos) - int(ClosingBrackets.find(c) != text.npos);
        const bool endsAll = text.find_first_not_of(blanks, place + 1) == text.npos;
        if (depth == 0 && ((c == u',' && !isStatement) || (c == u';' && !endsAll)))
            return false;
    }
    return true;
}

namespace {

struct Piece
{
    enum Kind
    {
        Operand,
        Operator,
        Opening,
        Closing
    };

    int start, end;
    Kind kind;
    int binding = Nothing; // of an operator
};

std::vector<Piece> piecesOf(std::u16string_view text)
{
    std::vector<Piece> pieces;
    int depth = 0;
    for (std::size_t place = 0, length = 0; place < text.size(); place += length) {
        const std::u16string_view rest = text.substr(place);
        const char16_t c = rest[0];
        const auto add = [&](Piece::Kind kind, int binding = Nothing) {
            pieces.push_back({int(place), int(place + length), kind, binding});
        };
        const bool isLineEnd = c == u'\n' || c == u'\r', isOpening = OpeningBrackets.find(c) != text.npos;
        length = c == u'"' ? std::min(rest.find(u'"', 1), rest.size() - 1) + 1 : wordLength(rest);
        if (length > 1 && rest[length - 1] == u'$')
            --length; // it ends a statement
        if (length > 0 && c != u'$') {
            add(Piece::Operand);
            continue;
        }
        length = firstSign(rest).size();
        depth += int(isOpening) - int(ClosingBrackets.find(c) != text.npos);
        if (isOpening)
            add(Piece::Opening);
        else if (ClosingBrackets.find(c) != text.npos)
            add(Piece::Closing);
        else if (c == u';' || c == u'$' || (isLineEnd && depth == 0))
            add(Piece::Operator, NoOperator);
        else if (c != u' ' && !isLineEnd)
            add(Piece::Operator,
                bindingOf(firstSign(rest)) == NoOperator ? Nothing : bindingOf(firstSign(rest)));
    }
    return pieces;
}

// On the same level as its first operand.
bool holdsSum(std::u16string_view text)
{
    int depth = 0;
    bool isBehindOperand = false;
    for (Piece const& piece : piecesOf(text)) {
        depth += int(piece.kind == Piece::Opening) - int(piece.kind == Piece::Closing);
        if (depth == 0 && isBehindOperand && piece.binding <= Sum)
            return true;
        isBehindOperand = piece.kind != Piece::Operator || (isBehindOperand && piece.binding == Nothing);
    }
    return false;
}

// How tightly a piece is connected with the next one. Words side by side have an operator among them.
int connectionOf(Piece const& left, Piece const& right)
{
    if (left.kind == Piece::Operator || right.kind == Piece::Operator)
        return std::min(left.binding, right.binding);
    return right.kind == Piece::Opening && left.end == right.start ? int(Call) : int(Relation);
}

}

CharacterRange PartAround(std::u16string_view text, CharacterRange const& range)
{
    const std::vector<Piece> pieces = piecesOf(withBarsAsBrackets(text));
    const auto count = int(pieces.size());
    const bool isCaret = range.length == 0;
    int first = 0;
    while (first < count && pieces[std::size_t(first)].end < range.start + int(!isCaret))
        ++first;
    const auto at = [&](int piece) -> Piece const& { return pieces[std::size_t(piece)]; };
    if (isCaret && first + 1 < count && at(first).kind != Piece::Operand &&
        at(first + 1).start == range.start)
        ++first;
    if (first == count)
        return {0, int(text.size())};
    int last = first;
    while (last + 1 < count && at(last + 1).start < range.end())
        ++last;
    const auto found = [&] { return CharacterRange{at(first).start, at(last).end - at(first).start}; };
    const auto isLarger = [&] { return at(first).start < range.start || at(last).end > range.end(); };
    // The end of the bracket that begins or ends there.
    const auto partnerOf = [&](int piece) {
        const int step = at(piece).kind == Piece::Opening ? 1 : -1;
        int depth = 0;
        for (; piece >= 0 && piece < count; piece += step) {
            depth += int(at(piece).kind == Piece::Opening) - int(at(piece).kind == Piece::Closing);
            if (depth == 0)
                break;
        }
        return std::clamp(piece, 0, count - 1);
    };
    const auto widen = [&](int binding) {
        while (first > 0 && at(first - 1).kind != Piece::Opening &&
               connectionOf(at(first - 1), at(first)) >= binding)
            first = at(first - 1).kind == Piece::Closing ? partnerOf(first - 1) : first - 1;
        while (last + 1 < count && at(last + 1).kind != Piece::Closing &&
               connectionOf(at(last), at(last + 1)) >= binding)
            last = at(last + 1).kind == Piece::Opening ? partnerOf(last + 1) : last + 1;
    };
    int loosest = Nothing;
    for (int piece = first; piece < last; ++piece)
        if (at(piece).kind == Piece::Opening)
            piece = std::min(partnerOf(piece), last) - 1;
        else
            loosest = std::min(loosest, connectionOf(at(piece), at(piece + 1)));
    if (first == last && isLarger())
        return found();
    for (int binding = loosest; binding >= NoOperator; --binding) {
        widen(binding);
        if (isLarger())
            return found();
    }
    if (first == 0 || last + 1 == count)
        return {0, int(text.size())};
    --first;
    ++last;
    widen(Call);
    return found();
}

// With the partners of its brackets, and the function that one of them calls. The range itself where a
// bracket has no partner.
static CharacterRange withWholeBrackets(std::u16string_view text, CharacterRange const& range)
{
    const std::vector<Piece> pieces = piecesOf(text);
    auto first = std::ranges::upper_bound(pieces, range.start, {}, &Piece::end);
    auto last = std::ranges::lower_bound(first, pieces.end(), range.end(), {}, &Piece::start);
    int opened = 0, closed = 0; // outside of the range
    for (auto piece = first; piece != last; ++piece) {
        opened += int(piece->kind == Piece::Closing && closed == 0);
        closed += int(piece->kind == Piece::Opening) - int(piece->kind == Piece::Closing && closed > 0);
    }
    if (opened == 0 && closed == 0)
        return range;
    for (; opened > 0 && first != pieces.begin(); --first)
        opened +=
            int(std::prev(first)->kind == Piece::Closing) - int(std::prev(first)->kind == Piece::Opening);
    for (; closed > 0 && last != pieces.end(); ++last)
        closed += int(last->kind == Piece::Opening) - int(last->kind == Piece::Closing);
    if (opened > 0 || closed > 0)
        return range;
    const bool isCalled = first != pieces.begin() && first->kind == Piece::Opening &&
                          std::prev(first)->kind == Piece::Operand && std::prev(first)->end == first->start;
    const int start = std::min(range.start, isCalled ? std::prev(first)->start : first->start);
    return {start, std::max(range.end(), std::prev(last)->end) - start};
}

SelectedOperand OperandIn(std::u16string_view code, int start, int end)
{
    const std::u16string brackets = withBarsAsBrackets(code);
    const std::u16string_view text = brackets;
    const auto connects = [text](int place, bool isFirst) {
        const std::u16string_view sign = text.substr(std::size_t(place), 1);
        return sign == u" " ||
               (bindingOf(sign) != NoOperator &&
                (!isFirst || !isSigned(sign) || !expectsOperandBehind(text.substr(0, std::size_t(place)))));
    };
    int first = start, last = end, minus = end;
    for (; first < last && connects(first, true); ++first)
        minus = text[std::size_t(first)] == u'-' ? first : minus;
    while (first < last && connects(last - 1, false))
        --last;
    if (first == last)
        return {{start, end - start}};
    const bool takesSign =
        minus < first && holdsSum(text.substr(std::size_t(first), std::size_t(last - first)));
    const int begin = takesSign ? minus : first;
    const CharacterRange operand = {begin, last - begin}, whole = withWholeBrackets(text, operand);
    return {whole, takesSign && whole.start == minus};
}
