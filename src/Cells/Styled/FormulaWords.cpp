#include "Cells/Styled/FormulaWords.h"

#include "Editing/Syntax/NeededBrackets.h"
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

bool isSign(char16_t c)
{
    LexicalClass const* const info = c > u'\x7F' ? LexicalInfoFor(c) : nullptr;
    return isAmong(c, u"=<>~+-*/") || (info && info->type() == InfixToken);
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
        depth += int(isAmong(c, Closings)) - int(isAmong(c, Openings));
    }
    return depth > 0 && behindBlank > 0 ? behindBlank : end;
}

bool closesNothing(std::u16string_view text)
{
    return isAmong(text.back(), Closings) &&
           InsideOpenBracket(text.substr(0, text.size() - 1)).size() == text.size() - 1;
}

bool opensForNothing(std::u16string_view text)
{
    return isAmong(text.front(), Openings) && InsideOpenBracket(text).size() == text.size() - 1;
}

}

std::size_t StartOfFormulaInWords(std::u16string_view line, bool takesBracket)
{
    std::size_t start = startOfWord(line, line.size());
    while (start > 1 && line[start - 1] == u' ' &&
           (isSign(line[start - 2]) || (start < line.size() && isSign(line[start]))))
        start = startOfWord(line, start - 1);
    while (!takesBracket && start < line.size() && opensForNothing(line.substr(start)))
        ++start;
    return start;
}

bool EndsFormulaInWords(std::u16string_view outline, char16_t next)
{
    if (isQuote(next) || next == u'\n')
        return true;
    const std::size_t end = outline.find_last_not_of(u' ') + 1;
    return end > 0 && end < outline.size() && next != u' ' && !isSign(next) && !isSign(outline[end - 1]) &&
           InsideOpenBracket(outline).size() == outline.size();
}

std::u16string_view MarksBehindFormula(std::u16string_view outline)
{
    std::size_t end = outline.size();
    while (end > 0 && (isAmong(outline[end - 1], u" ,;:.?…") || closesNothing(outline.substr(0, end))))
        --end;
    return outline.substr(end);
}
