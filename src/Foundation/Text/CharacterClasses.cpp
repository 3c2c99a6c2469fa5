#include "Foundation/Text/CharacterClasses.h"

#include "Foundation/Text/CharacterTable.h"

#include <iterator>
#include <string_view>

namespace {

// The ASCII characters behind which no line may end, when nothing else is known of them.
bool isUnbreakableASCII(Unicode c)
{
    return c > ' ' && c <= '~' && c != '-';
}

bool isUnbreakableLatin(Unicode c)
{
    return isUnbreakableASCII(c) || (c >= 0x80 && c <= 0xFF);
}

bool isLetterOrDigit(Unicode c)
{
    return IsASCIILetter(c) || IsASCIIDigit(c);
}

bool isOneOf(Unicode c, std::u16string_view characters)
{
    return characters.find(c) != characters.npos;
}

bool opens(Unicode c, CharacterFacts const& known)
{
    return c != 0 &&
           (isOneOf(c, u"([{") || known.kind == CharacterFacts::OpeningBracket || known.bracketClass == 'A');
}

}

bool IsOpeningBracket(Unicode c)
{
    return opens(c, CharacterNames()[c]);
}

bool IsClosingBracket(Unicode c)
{
    if (c == 0)
        return false;
    CharacterFacts const& known = CharacterNames()[c];
    return isOneOf(c, u")]}") || known.kind == CharacterFacts::ClosingBracket || known.bracketClass == 'B';
}

bool IsLineBreakAllowed(Unicode c, Unicode before, Unicode after)
{
    constexpr Unicode apostrophe = 0x2019; // also a closing quote, which has a blank behind it
    if (isUnbreakableLatin(c) || c == 0x2060 || c == 0xF3A2 || c == apostrophe)
        return false;
    CharacterFacts const& known = CharacterNames()[c];
    if (known.kind == CharacterFacts::BreakAlwaysFollows)
        return true;
    if (opens(c, known) || IsClosingBracket(after))
        return false;
    if (c >= 0x3000 && known.bracketClass == 'B')
        return true; // Chinese and Japanese have no blank behind their punctuation
    if (c == '-' || known.bracketClass == 'B') {
        // A hyphen ends a line only inside a word.
        return isUnbreakableLatin(after) && !IsASCIIDigit(after) && !IsLineBreakAllowed(before, 0, '-');
    }
    const bool isOperator = known.hasRecord() && known.kind != CharacterFacts::ClosingBracket;
    const bool isIdeograph = c >= 0x3000 && c <= 0x9FFF;
    return after == 0 || isOperator || isIdeograph;
}

bool IsNameDelimiter(Unicode c, Unicode before, Unicode after)
{
    if (c >= 128)
        return CharacterNames()[c].hasRecord() || IsOpeningBracket(c) || IsClosingBracket(c);
    if (isLetterOrDigit(c) || isOneOf(c, u"$\\`"))
        return false;
    return c != '.' || !(IsASCIIDigit(before) || IsASCIIDigit(after));
}

bool IsWordBreakCharacter(Unicode c, Unicode before, Unicode after, bool hyphenBreaks, bool underscoreBreaks)
{
    if (isOneOf(c, u"$\u00A0\u2013\u2014\u2015\u2122"))
        return true;
    if (isOneOf(c, u"-\u00AD\u2010\u2011"))
        return hyphenBreaks;
    if (c == '_')
        return underscoreBreaks;
    if (c == 0x2019 || c == 0xF760)
        return false;
    if (c > 1279 || (c >= 384 && c <= 1023))
        return true;
    if (c >= 128)
        return CharacterNames()[c].hasRecord();
    if (isLetterOrDigit(c) || c == '\'')
        return false;
    return c != ',' || !IsASCIIDigit(before) || !IsASCIIDigit(after);
}

bool IsLineSeparator(Unicode c, bool includeSoftSeparators)
{
    return isOneOf(c, u"\n\r\u2028\u2029\uF3A3") || (includeSoftSeparators && isOneOf(c, u"\uF76E\uF76F"));
}
