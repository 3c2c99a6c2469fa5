// The scanner: which token begins a text, how long it is, and of which lexical class.
#pragma once

#include "Expressions/LexicalClass.h"

#include <string_view>

struct CellStyle;

struct LexedToken
{
    LexicalClass const* info = nullptr; // null for an empty text
    int length = 0;
};

// Gives the program's own characters their classes. Called at start-up, when the character tables are loaded.
void InitLexicalClasses();

// `previous` is the class of the last token that was no white space, LineStartLexicalClass at the start of a
// line. The style says whether f(x) is a call; without one it is.
LexedToken LexToken(LexicalClass const* previous, std::u16string_view text, CellStyle const* style = nullptr);

// Behind a token with a scan mode: a file name, the rest of the line, an alias. The class is null when none
// begins there. It is UndefinedLexicalClass when as many characters more as the length says are needed to
// tell, which is only asked for when there are some.
LexedToken LexSpecialToken(LexicalScan mode, std::u16string_view text, bool hasMore);
inline bool IsSpecialToken(LexicalClass const* info)
{
    return info == FileNameLexicalClass || info == RestOfLineLexicalClass;
}
// Either of the two. In a string or a comment only aliases are special.
LexedToken LexTokenInText(LexicalClass const* previous, std::u16string_view text, CellStyle const* style,
                          bool isQuoted = false, bool hasMore = false);
// What is the previous class from then on. The mark that closes an alias does not open another one.
inline LexicalClass const* PreviousClassBehind(LexicalClass const* previous, LexicalClass const* info)
{
    if (info->type() == WhitespaceToken)
        return previous;
    // A mark behind another one begins anew: the first may have been left standing.
    const bool closesAlias = info == AliasDelimiterLexicalClass && previous == AliasTextLexicalClass;
    return closesAlias ? DefaultLexicalClass : info;
}

// Where inputs are texts, formulas stand among code in the language of some kernel, in which x_1 and %pi are
// names and 2.5e-3 is a number.
bool IsOtherLanguage(CellStyle const* style);
// Of an input, and not of the words between inputs.
bool IsCodeInOtherLanguage(CellStyle const* style);
// The class of such a name or number; null for other texts.
LexicalClass const* ClassInOtherLanguages(std::u16string_view text);

// Set as in books, "~" tells how something grows or is distributed, and calls nothing. All else keeps its
// class.
LexicalClass const* ClassInBooks(LexicalClass const* info);

// The form of a token with two that fits where it stands.
inline LexicalClass const* LexicalFormBehind(LexicalClass const* previous, LexicalClass const* info)
{
    if (!info->next)
        return info;
    const bool startsOperand = info->type() <= OpeningToken || info->type() == MatchfixToken;
    return startsOperand == previous->expectsOperandAfter() ? info : info->next;
}

// A character named in text, and the length of its name with the bracket; 0 for an unlisted one.
struct NamedCharacter
{
    Unicode character = 0;
    int length = 0;
    bool isTerminated = false;
};
// `text` begins behind "\[".
NamedCharacter LookupNamedCharacter(std::u16string_view text);
// Of a whole name that begins the text, with its "\[", and that no character here has; 0 without one.
std::size_t UnknownCharacterNameLength(std::u16string_view text);

// A character by its name or code: \[Alpha], \:03b1, \.41, \101. The length is 0 when the text, which begins
// with a backslash, is none of these.
struct EscapedCharacter
{
    Unicode character = 0;
    int length = 0;
};
EscapedCharacter DecodeCharacterEscape(std::u16string_view text);

// Of the end of 2.5e-3 and of 2.5b-3, which has more digits, as other languages write them; 0 for none.
std::size_t ExponentLength(std::u16string_view number, std::u16string_view rest);
// Where the symbol begins that ends the text.
int TrailingSymbolStart(std::u16string_view text);
// An even number of backslashes stands before the place.
bool IsUnescaped(std::u16string_view text, std::size_t position);
