// What the text resource UnicodeCharacters says about characters. A line gives the code, the long name, the
// short names, and the class:
//   0x03B1 \[Alpha] ( $a$ $alpha$ ) Letter
//   0x2211 \[NArySummation] ( $sum$ ) LargeOp-Prefix 470 N 0 1
//   0x27E8 \[LeftAngleBracket] ( $<$ ) Open -10 N 0 0 0x27E9
#pragma once

#include "Expressions/LexicalClass.h"

#include <string>
#include <string_view>
#include <vector>

// Names and the characters they stand for, in one block of text.
class CharacterNameList
{
public:
    void add(Unicode character, std::string_view name);

    std::size_t size() const { return codes.size(); }
    Unicode character(std::size_t i) const { return codes[i]; }
    // Ends in a zero byte; good while the list lives and does not grow.
    std::string_view name(std::size_t i) const;

    // Whether codes, offsets and text fit together; a list from a file may not.
    bool isValid() const;

    std::vector<Unicode> codes;
    std::vector<std::uint32_t> offsets;
    std::string text;
};

// The class that a line gives, before it becomes a LexicalClass.
struct SyntaxRow
{
    Unicode character = 0;
    LexicalType type = PrefixToken;
    LexicalGroup group = LexicalGroup::None;
    std::int16_t precedence = 0;
    std::int8_t leftSpace = 0;
    std::int8_t rightSpace = 0;
    std::uint8_t isLargeOperator = 0;
    // 1 for a pattern operator: what it builds stands among the patterns.
    std::uint8_t isPattern = 0;

    friend bool operator==(SyntaxRow const&, SyntaxRow const&) = default;
};

struct CharacterPair
{
    Unicode first;
    Unicode second;

    friend bool operator==(CharacterPair const&, CharacterPair const&) = default;
};

struct CharacterDescriptions
{
    CharacterNameList longNames;
    CharacterNameList shortNames;
    std::vector<SyntaxRow> classes;
    CharacterNameList patterns;
    std::vector<CharacterPair> openPairs; // an opening bracket and what closes it
    std::vector<CharacterPair>
        nonBreaking; // a character, and 'B' before or 'A' after the letter it stays with
};

// Says on the standard error stream which lines it leaves out.
CharacterDescriptions ParseUnicodeCharacters(std::string_view text);
