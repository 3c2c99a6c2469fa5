// What the program knows about characters, in one table that the character resource fills at start-up. Until
// then every character is nameless and of no class.
#pragma once

#include "Containers/Map.h"
#include "Foundation/Types.h"

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

struct CharacterFacts
{
    // The values of `kind`, the class that a character's lexical record holds; the others matter to parsing
    // only.
    static constexpr std::uint8_t OpeningBracket = 1;
    static constexpr std::uint8_t ClosingBracket = 6;
    static constexpr std::uint8_t BreakAlwaysFollows = 9;
    static constexpr std::uint8_t NoRecord = 0xFF;

    std::string_view name;        // without "\[" and "]"; interned or literal
    std::uint8_t kind = NoRecord; // 0 to 15, or no lexical record
    bool isOperator = false;      // a line may be broken behind its name as behind "+"
    char bracketClass = 0;        // 'A' opens, 'B' closes

    bool hasRecord() const { return kind != NoRecord; }
};

class CharacterTable
{
public:
    CharacterFacts const& operator[](Unicode character) const
    {
        Page const* const page = pages[character >> 8].get();
        return page ? page->facts[character & 0xFF] : nothing;
    }

    void set(Unicode character, CharacterFacts const& facts);
    // Another name under which a character is read, but never written.
    void addAlias(std::string_view name, Unicode character);
    void clear();

    // The character of that name, -1 when there is none.
    int find(std::string_view name) const { return characters.get(name); }
    int lengthOfLongestName() const { return longestName; }

private:
    struct Page
    {
        CharacterFacts facts[256];
    };

    static const CharacterFacts nothing;

    std::unique_ptr<Page> pages[256];
    Map<std::string_view, int> characters{-1};
    int longestName = 0;
};

CharacterTable& CharacterNames();
