// What the program knows about characters: their names, their part in syntax, and which bracket closes which.
// LoadCharacterTables() fills all of it once, at start-up; until then nothing is known.
#pragma once

#include "Foundation/Types.h"

#include <optional>
#include <string_view>

struct LexicalInfo;

// "Alpha" for U+03B1: the name that text writes between "\[" and "]".
std::optional<Unicode> LookupLongName(std::string_view name);

// What is typed between two Escape keys: "a", "->".
std::optional<Unicode> LookupShortName(std::string_view name);

// The long name, empty for a character without one. The text ends in a zero byte.
std::string_view CharacterLongName(Unicode character);

// The lengths of the longest names, for whoever scans ahead for one.
int LongNameMaxLength();
int AliasMaxLength();

// The class that the character table gives it; null for letters and whatever else has none. A second class
// of the same character hangs on `next`.
const LexicalInfo* LexicalInfoFor(Unicode character);

// The class that closes what this one opens, or null.
const LexicalInfo* MatchingCloseLexicalInfo(const LexicalInfo* open);

// The classes that the lexer builds in; it adds them once the tables are loaded.
void AddCharacterClass(Unicode character, const LexicalInfo* info);
void AddMatchingClose(const LexicalInfo* open, const LexicalInfo* close);

// No line breaks between such a character and the letter beside it.
enum class NonBreakingSide : unsigned char
{
    None,
    BeforeLetter,
    AfterLetter
};
NonBreakingSide NonBreakingSideOf(Unicode character);
