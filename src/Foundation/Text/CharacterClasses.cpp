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

struct VowelRange
{
    Unicode first, last;
    char vowel;
};

// In ascending order.
constexpr VowelRange vowels[] = {
    {0x61, 0x61, 'A'},     {0x65, 0x65, 'E'},     {0x69, 0x69, 'I'},     {0x6F, 0x6F, 'O'},
    {0x75, 0x75, 'U'},     {0xAA, 0xAA, 'A'},     {0xBA, 0xBA, 'O'},     {0xC0, 0xC5, 'A'},
    {0xC8, 0xCB, 'E'},     {0xCC, 0xCF, 'I'},     {0xD2, 0xD6, 'O'},     {0xD9, 0xDC, 'U'},
    {0xE0, 0xE5, 'A'},     {0xE8, 0xEB, 'E'},     {0xEC, 0xEF, 'I'},     {0xF2, 0xF6, 'O'},
    {0xF9, 0xFC, 'U'},     {0x100, 0x105, 'A'},   {0x112, 0x11B, 'E'},   {0x128, 0x131, 'I'},
    {0x14C, 0x151, 'O'},   {0x168, 0x173, 'U'},   {0x1A0, 0x1A1, 'O'},   {0x1AF, 0x1B0, 'U'},
    {0x1CD, 0x1CE, 'A'},   {0x1CF, 0x1D0, 'I'},   {0x1D1, 0x1D2, 'O'},   {0x1D3, 0x1DC, 'U'},
    {0x1DE, 0x1E1, 'A'},   {0x1EA, 0x1ED, 'O'},   {0x1FA, 0x1FB, 'A'},   {0x200, 0x203, 'A'},
    {0x204, 0x207, 'E'},   {0x208, 0x20B, 'I'},   {0x20C, 0x20F, 'O'},   {0x214, 0x217, 'U'},
    {0x226, 0x227, 'A'},   {0x228, 0x229, 'E'},   {0x22A, 0x231, 'O'},   {0x26A, 0x26A, 'I'},
    {0x1D2C, 0x1D2C, 'A'}, {0x1D31, 0x1D31, 'E'}, {0x1D35, 0x1D35, 'I'}, {0x1D3C, 0x1D3C, 'O'},
    {0x1D41, 0x1D41, 'U'}, {0x1D43, 0x1D43, 'A'}, {0x1D49, 0x1D49, 'E'}, {0x1D52, 0x1D52, 'O'},
    {0x1D58, 0x1D58, 'U'}, {0x1D62, 0x1D62, 'I'}, {0x1D64, 0x1D64, 'U'}, {0x1E00, 0x1E01, 'A'},
    {0x1E14, 0x1E1D, 'E'}, {0x1E2C, 0x1E2F, 'I'}, {0x1E4C, 0x1E53, 'O'}, {0x1E72, 0x1E7B, 'U'},
    {0x1EA0, 0x1EB7, 'A'}, {0x1EB8, 0x1EC7, 'E'}, {0x1EC8, 0x1ECB, 'I'}, {0x1ECC, 0x1EE3, 'O'},
    {0x1EE4, 0x1EF1, 'U'}, {0x2071, 0x2071, 'I'}, {0x2110, 0x2111, 'I'}, {0x212B, 0x212B, 'A'},
    {0x212F, 0x2130, 'E'}, {0x2134, 0x2134, 'O'}, {0x2139, 0x2139, 'I'}, {0x2147, 0x2147, 'E'},
    {0x2148, 0x2148, 'I'}, {0x2160, 0x2160, 'I'}, {0x2170, 0x2170, 'I'}, {0x249C, 0x249C, 'A'},
    {0x24A0, 0x24A0, 'E'}, {0x24A4, 0x24A4, 'I'}, {0x24AA, 0x24AA, 'O'}, {0x24B0, 0x24B0, 'U'},
    {0x24B6, 0x24B6, 'A'}, {0x24BA, 0x24BA, 'E'}, {0x24BE, 0x24BE, 'I'}, {0x24C4, 0x24C4, 'O'},
    {0x24CA, 0x24CA, 'U'}, {0x24D0, 0x24D0, 'A'}, {0x24D4, 0x24D4, 'E'}, {0x24D8, 0x24D8, 'I'}};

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
    if (isUnbreakableLatin(c) || c == 0x2060 || c == 0xF3A2)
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
    const bool isAbbreviation = c == '.' && after == ' ';
    const bool isInsideNumber = c == ',' && IsASCIIDigit(before) && IsASCIIDigit(after);
    return !isAbbreviation && !isInsideNumber;
}

bool IsLineSeparator(Unicode c, bool includeSoftSeparators)
{
    return isOneOf(c, u"\n\r\u2028\u2029\uF3A3") || (includeSoftSeparators && isOneOf(c, u"\uF76E\uF76F"));
}
