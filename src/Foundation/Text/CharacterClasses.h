// What kind of character is this: for the ends of words and names, line breaks, and comparing without case.
#pragma once

#include "Foundation/Types.h"

constexpr bool IsASCIIUpperCase(int c)
{
    return c >= 'A' && c <= 'Z';
}
constexpr int ASCIIToLower(int c)
{
    return IsASCIIUpperCase(c) ? c + 32 : c;
}
constexpr bool IsASCIIDigit(int c)
{
    return c >= '0' && c <= '9';
}
constexpr bool IsASCIILetter(int c)
{
    return ASCIIToLower(c) >= 'a' && ASCIIToLower(c) <= 'z';
}
constexpr bool IsASCIISpace(int c)
{
    return c == ' ' || (c >= 9 && c <= 13);
}
constexpr bool IsASCIIPrintable(int c)
{
    return c >= ' ' && c <= '~';
}
constexpr bool IsASCIIPunctuation(int c)
{
    return c > ' ' && c <= '~' && !IsASCIILetter(c) && !IsASCIIDigit(c);
}
// The lower case of the letters of ISO 8859-1; every other character is itself.
constexpr int Latin1ToLower(int c)
{
    const bool isAccentedCapital = c >= 0xC0 && c <= 0xDE && c != 0xD7;
    return IsASCIIUpperCase(c) || isAccentedCapital ? c + 32 : c;
}

bool IsOpeningBracket(Unicode c);
bool IsClosingBracket(Unicode c);
// Whether a line may end behind c, with the characters before and after it; 0 for none.
bool IsLineBreakAllowed(Unicode c, Unicode before, Unicode after);
// Whether c ends a symbol's name.
bool IsNameDelimiter(Unicode c, Unicode before, Unicode after);
// Whether c ends a word of text, as a spelling checker counts words.
bool IsWordBreakCharacter(Unicode c, Unicode before, Unicode after, bool hyphenBreaks, bool underscoreBreaks);
// The soft separators are U+F76E and U+F76F.
bool IsLineSeparator(Unicode c, bool includeSoftSeparators);
