#include "Cells/Styled/FormulaWords.h"

#include "Expressions/LexicalClass.h"
#include "Resources/CharacterSyntax.h"

namespace {

constexpr std::u16string_view Openings = u"([{⌈⌊", Closings = u")]}⌉⌋";

bool isAmong(char16_t c, std::u16string_view characters)
{
    return characters.find(c) != characters.npos;
}

// Each begins or ends a word as a blank does.
bool isQuote(char16_t c)
{
    return isAmong(c, u"\"“”„«»‘’¿¡—");
}

// Also as its other form: ± stands between two numbers and in front of one.
bool isOfType(char16_t c, LexicalType type)
{
    LexicalClass const* const info = LexicalClassFor(c);
    return info && (info->type() == type || (info->next && info->next->type() == type));
}

// In front of a number.
bool isPrefix(char16_t c)
{
    return isAmong(c, u"+-") || (c > u'\x7F' && isOfType(c, PrefixToken));
}

// Between two sides, which a norm is not.
bool isSign(char16_t c)
{
    return isAmong(c, u"=<>~+-*/") || (c > u'\x7F' && isOfType(c, InfixToken) && !isOfType(c, MatchfixToken));
}

// ∑ and ∀ have their operand behind them alone.
bool goesOnBehind(char16_t sign)
{
    return isSign(sign) || isPrefix(sign);
}

// 1 for a bracket that opens, -1 for one that closes. Those of the intervals ]a, b[ and [a, b[ are told by
// the side on which they stand close to something.
int bracketAt(std::u16string_view text, std::size_t place)
{
    const char16_t c = text[place];
    const int usual = int(isAmong(c, Openings)) - int(isAmong(c, Closings));
    if (!isAmong(c, u"[]"))
        return usual;
    const char16_t before = place > 0 ? text[place - 1] : u' ';
    const char16_t behind = place + 1 < text.size() ? text[place + 1] : u' ';
    const auto isApart = [](char16_t side) { return isAmong(side, u" \n\r,;:.") || isQuote(side); };
    const bool isBehind = !isApart(before) && !isSign(before) && !isAmong(before, Openings);
    const bool isBefore =
        !isApart(behind) && (!isSign(behind) || isPrefix(behind)) && !isAmong(behind, Closings);
    return isBehind == isBefore ? usual : isBefore ? 1 : -1;
}

// Where the last bracket that is still open begins to hold something; 0 for none.
std::size_t insideOpenBracket(std::u16string_view text)
{
    int depth = 0;
    for (std::size_t end = text.size(); end > 0; --end)
        if ((depth += bracketAt(text, end - 1)) > 0)
            return end;
    return 0;
}

// Blanks in its brackets belong to it, where these begin in the line.
std::size_t startOfWord(std::u16string_view line, std::size_t end)
{
    std::size_t behindBlank = 0; // in brackets
    int depth = 0;
    for (; end > 0 && !isAmong(line[end - 1], u"\n\r"); --end) {
        const char16_t c = line[end - 1];
        const bool isBetweenWords = c == u' ' || isQuote(c);
        if (isBetweenWords && depth <= 0)
            return end;
        if (isBetweenWords && behindBlank == 0)
            behindBlank = end;
        depth -= bracketAt(line, end - 1);
    }
    return depth > 0 && behindBlank > 0 ? behindBlank : end;
}

bool closesNothing(std::u16string_view text)
{
    return bracketAt(text, text.size() - 1) < 0 && insideOpenBracket(text.substr(0, text.size() - 1)) == 0;
}

// A blank joins what stands around it where a sign does. The minus of "and -x" is that of x alone.
bool isBesideSign(std::u16string_view line, std::size_t blank)
{
    const std::u16string_view behind = line.substr(blank + 1);
    const bool isOfNumber = !behind.empty() && isPrefix(behind[0]) && behind.substr(1, 1) != u" ";
    return goesOnBehind(line[blank - 1]) || (!behind.empty() && isSign(behind[0]) && !isOfNumber);
}

}

std::size_t StartOfFormulaInWords(std::u16string_view line, bool takesBracket)
{
    std::size_t start = startOfWord(line, line.size());
    while (start > 1 && line[start - 1] == u' ' && isBesideSign(line, start - 1))
        start = startOfWord(line, start - 1);
    while (!takesBracket && start < line.size() && insideOpenBracket(line.substr(start)) == 1)
        ++start;
    return start;
}

bool EndsFormulaInWords(std::u16string_view outline, char16_t next)
{
    if (isQuote(next) || next == u'\n')
        return true;
    const std::size_t end = outline.find_last_not_of(u' ') + 1;
    return end > 0 && end < outline.size() && next != u' ' && !isSign(next) &&
           !goesOnBehind(outline[end - 1]) && insideOpenBracket(outline) == 0;
}

std::u16string_view MarksBehindFormula(std::u16string_view outline)
{
    std::size_t end = outline.size();
    while (end > 0 && (isAmong(outline[end - 1], u" ,;:.?…") || closesNothing(outline.substr(0, end))))
        --end;
    // Dots behind a sign stand for what would follow there.
    const std::size_t next = outline.find_first_not_of(u' ', end);
    for (const std::u16string_view dots : {u"…", u"..."})
        if (end > 0 && isSign(outline[end - 1]) && next < outline.size() &&
            outline.substr(next).starts_with(dots))
            return outline.substr(next + dots.size());
    return outline.substr(end);
}
