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
    explicit CharacterPages(Value absent = {}) : absentValue(absent)
    {
        absentPage.fill(absent);
        pages.fill(&absentPage);
    }
    CharacterPages(CharacterPages const&) = delete;
    CharacterPages& operator=(CharacterPages const&) = delete;

    Value operator[](Unicode character) const { return (*pages[character >> 8])[character & 255]; }

    void set(Unicode character, Value value)
    {
        auto& owner = owned[character >> 8];
        if (!owner) {
            owner = std::make_unique<Page>(absentPage);
            pages[character >> 8] = owner.get();
        }
        (*owner)[character & 255] = value;
    }

    void clear()
    {
        pages.fill(&absentPage);
        owned = {};
    }

    Value absent() const { return absentValue; }

private:
    using Page = std::array<Value, 256>;
    std::array<Page const*, 256> pages;
    std::array<std::unique_ptr<Page>, 256> owned;
    Page absentPage;
    Value absentValue;
};
