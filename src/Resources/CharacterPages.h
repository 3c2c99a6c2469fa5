#pragma once

#include "Foundation/Types.h"

#include <array>
#include <memory>

// A value for each 16-bit character, in pages of 256 made when the first of them is set: a look-up is two
// loads, and a table with few characters stays small.
template <class Value>
class CharacterPages
{
public:
    constexpr CharacterPages() { pages.fill(&absentPage); }
    CharacterPages(CharacterPages const&) = delete;
    CharacterPages& operator=(CharacterPages const&) = delete;

    Value operator[](Unicode character) const { return (*pages[character >> 8])[character & 255]; }

    void set(Unicode character, Value value)
    {
        std::unique_ptr<Page>& own = ownPages[character >> 8];
        if (!own) {
            own = std::make_unique<Page>(absentPage);
            pages[character >> 8] = own.get();
        }
        (*own)[character & 255] = value;
    }

    // From now on every character has this value.
    void clear(Value absent = {})
    {
        absentPage.fill(absent);
        pages.fill(&absentPage);
        ownPages = {};
    }

private:
    using Page = std::array<Value, 256>;

    std::array<Page const*, 256> pages = {};
    std::array<std::unique_ptr<Page>, 256> ownPages;
    Page absentPage = {};
};
