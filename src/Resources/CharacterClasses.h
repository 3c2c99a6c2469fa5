// The part that characters take in syntax, and what is typed for them. Their names stand in the table of
// Foundation/Text/CharacterTable.h. LoadCharacterTables() fills both once, at start-up.
#pragma once

#include "Foundation/Types.h"

#include <optional>
#include <string_view>

struct LexicalInfo;

// The class that the character table gives it; null for letters and whatever else has none. A second class
// of the same character hangs on `next`.
const LexicalInfo* LexicalInfoFor(Unicode character);

// The class that closes what this one opens, or null.
const LexicalInfo* MatchingCloseLexicalInfo(const LexicalInfo* open);

// The classes that the lexer builds in; it adds them once the tables are loaded.
void AddCharacterClass(Unicode character, const LexicalInfo* info);
void AddMatchingClose(const LexicalInfo* open, const LexicalInfo* close);

// What is typed between two Escape keys: "a", "->".
std::optional<Unicode> LookupShortName(std::string_view name);

// The length of the longest such name.
int AliasMaxLength();
