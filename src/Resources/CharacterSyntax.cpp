#include "Resources/CharacterSyntax.h"

#include "Containers/Map.h"
#include "Foundation/Everlasting.h"
#include "Foundation/Text/CharacterTable.h"
#include "Resources/CharacterDescriptions.h"

#include <algorithm>
#include <cstdio>

namespace {

constexpr std::string_view compatibilityName = "COMPATIBILITY";

struct SyntaxTable
{
    CharacterDescriptions names; // the texts that every look-up by name points into
    std::vector<LexicalClass> classes;
    Map<std::string_view, Unicode> shortNames;
    int longestShortName = 0;
};

SyntaxTable& theTable()
{
    static Everlasting<SyntaxTable> only;
    return *only;
}

LexicalClass classOf(SyntaxRow const& row)
{
    LexicalClass info;
    info.lexicalType = row.type;
    info.group = row.group;
    info.precedence = row.precedence;
    info.leftSpace = row.leftSpace;
    info.rightSpace = row.rightSpace;
    info.marked = row.isLargeOperator;
    if (row.isPattern)
        return info;
    const bool isNonBreakingSpace = row.character == 0x00A0 || row.character == 0x2060;
    info.breakBefore = row.type == PrefixToken || row.type == OpeningToken;
    info.breakAfter = row.type == InfixToken || row.type == CallOpeningToken || row.type == PostfixToken ||
                      row.type == ClosingToken || (row.type == WhitespaceToken && !isNonBreakingSpace);
    return info;
}

// A character has two classes at most: one where an operand is expected, one behind an operand.
void setClasses(SyntaxTable& table)
{
    std::vector<SyntaxRow> const& rows = table.names.classes;
    std::ranges::transform(rows, std::back_inserter(table.classes), classOf);
    Map<Unicode, LexicalClass*> firstClasses;
    for (std::size_t i = 0; i < rows.size(); ++i) {
        LexicalClass* const added = &table.classes[i];
        LexicalClass* const first = firstClasses.put(rows[i].character, added, false)->value;
        if (first == added) {
            AddCharacterClass(rows[i].character, added);
        } else if (!first->next) {
            added->next = first;
            first->next = added;
        } else {
            const std::string name(CharacterNames()[rows[i].character].name);
            std::fprintf(stderr, "LexicalInfo for %s (0x%x) already exists!\n", name.c_str(),
                         unsigned(rows[i].character));
        }
    }
}

void setLongNames(CharacterNameList const& names)
{
    CharacterTable& table = CharacterNames();
    for (std::size_t i = 0; i < names.size(); ++i) {
        const Unicode character = names.character(i);
        if (!table[character].name.empty() || names.name(i).starts_with(compatibilityName)) {
            table.addAlias(names.name(i), character);
            continue;
        }
        CharacterFacts facts = table[character];
        facts.name = names.name(i);
        table.set(character, facts);
    }
}

void setNonBreaking(std::vector<CharacterPair> const& pairs)
{
    for (CharacterPair const& pair : pairs) {
        CharacterFacts facts = CharacterNames()[pair.first];
        facts.bracketClass = char(pair.second);
        CharacterNames().set(pair.first, facts);
    }
}

void setShortNames(SyntaxTable& table)
{
    CharacterNameList const& names = table.names.shortNames;
    for (std::size_t i = 0; i < names.size(); ++i) {
        table.shortNames.put(names.name(i), names.character(i), false);
        table.longestShortName = std::max(table.longestShortName, int(names.name(i).size()));
    }
}

void setMatchingBrackets(std::vector<CharacterPair> const& pairs)
{
    for (CharacterPair const& pair : pairs)
        if (LexicalClassFor(pair.first) && LexicalClassFor(pair.second))
            AddClosingLexicalClass(LexicalClassFor(pair.first), LexicalClassFor(pair.second));
}

}

void AddCharacterClass(Unicode character, const LexicalClass* info)
{
    CharacterSyntaxPages.set(character, info);
    CharacterFacts facts = CharacterNames()[character];
    facts.kind = info->type();
    facts.isOperator = info->type() <= MatchfixToken && info->breakAfter;
    CharacterNames().set(character, facts);
}

std::optional<Unicode> LookupShortName(std::string_view name)
{
    const auto* const found = theTable().shortNames.findNode(name);
    return found ? std::optional(found->value) : std::nullopt;
}

std::vector<std::string_view> ShortNamesBeginning(std::string_view start)
{
    CharacterNameList const& all = theTable().names.shortNames;
    std::vector<std::string_view> names;
    for (std::size_t i = 0; i < all.size(); ++i)
        if (all.name(i).starts_with(start))
            names.push_back(all.name(i));
    return names;
}

int LongestShortNameLength()
{
    return theTable().longestShortName;
}

void SetUpCharacterLookups(CharacterDescriptions names)
{
    CharacterNames().clear();
    CharacterSyntaxPages.clear();
    SyntaxTable& table = theTable();
    table = {};
    table.names = std::move(names);
    setLongNames(table.names.longNames);
    setNonBreaking(table.names.nonBreaking);
    setShortNames(table);
    setClasses(table);
    setMatchingBrackets(table.names.openPairs);
}
