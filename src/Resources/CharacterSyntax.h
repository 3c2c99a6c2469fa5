// The part that characters take in syntax, and what is typed for them. Their names stand in the table of
// Foundation/Text/CharacterTable.h. LoadCharacterTables() fills both once, at start-up.
#pragma once

#include "Resources/CharacterPages.h"

#include <optional>
#include <string_view>
#include <vector>

struct LexicalClass;
struct CharacterDescriptions;

inline constinit CharacterPages<const LexicalClass*> CharacterSyntaxPages;

// The class that the character table gives it; null for letters and whatever else has none. A second class
// of the same character hangs on `next`.
inline const LexicalClass* LexicalClassFor(Unicode character)
{
    return CharacterSyntaxPages[character];
}

// Characters whose class the lexer builds in; it adds them once the tables are loaded.
void AddCharacterClass(Unicode character, const LexicalClass* info);

// What is typed between two Escape keys: "a", "->".
std::optional<Unicode> LookupShortName(std::string_view name);

std::vector<std::string_view> ShortNamesBeginning(std::string_view start);

// The length of the longest such name.
int LongestShortNameLength();

// Makes all look-ups by character and by name from the table, which then stays in memory.
void SetUpCharacterLookups(CharacterDescriptions names);
