// The characters of a token: short ones stand in the box itself, longer ones in a block that copies of the
// box share. The length is the box's own count of characters.
#pragma once

#include "Foundation/Types.h"

#include <algorithm>
#include <cstddef>
#include <cstring>
#include <string_view>

class TokenText
{
public:
    static constexpr int ShortLength = 8;

    explicit TokenText(std::u16string_view characters)
    {
        if (characters.size() <= ShortLength)
            std::ranges::copy(characters, units);
        else
            setShared(makeShared(characters));
    }
    TokenText(TokenText const& other, int length)
    {
        std::memcpy(units, other.units, sizeof units);
        if (length > ShortLength)
            ++shared()->useCount;
    }
    TokenText(TokenText const&) = delete;
    TokenText& operator=(TokenText const&) = delete;

    std::u16string_view view(int length) const
    {
        return {length <= ShortLength ? units : shared()->characters(), std::size_t(length)};
    }
    // Its owner, who knows the length, lets go of it.
    void release(int length)
    {
        if (length > ShortLength && --shared()->useCount == 0)
            freeShared(shared(), length);
    }
    bool isSameAs(TokenText const& other) const { return std::memcmp(units, other.units, sizeof units) == 0; }

private:
    struct Shared
    {
        int useCount = 1;

        Unicode const* characters() const { return reinterpret_cast<Unicode const*>(this + 1); }
    };

    static Shared* makeShared(std::u16string_view characters);
    static void freeShared(Shared* text, int length);

    Shared* shared() const
    {
        Shared* text;
        std::memcpy(&text, units, sizeof text);
        return text;
    }
    void setShared(Shared* text) { std::memcpy(units, &text, sizeof text); }

    alignas(void*) Unicode units[ShortLength] = {};
};
