// The characters of a token, in 16 bytes: short texts stand in the object itself, longer ones in a block that
// its copies share.
#pragma once

#include "Foundation/Types.h"

#include <algorithm>
#include <cstring>
#include <string_view>
#include <utility>

class TokenText
{
public:
    static constexpr int ShortLength = 7;

    explicit TokenText(std::u16string_view characters)
    {
        if (characters.size() == 1) {
            units[0] = characters.front();
            units[ShortLength] = 1;
        } else if (characters.size() <= ShortLength) {
            std::ranges::copy(characters, units);
            units[ShortLength] = Unicode(characters.size());
        } else {
            share(characters);
        }
    }
    TokenText(TokenText const& other)
    {
        std::memcpy(units, other.units, sizeof units);
        if (isShared())
            ++shared()->useCount;
    }
    TokenText& operator=(TokenText other) noexcept
    {
        std::swap(units, other.units);
        return *this;
    }
    ~TokenText()
    {
        if (isShared())
            releaseShared();
    }

    std::u16string_view view() const
    {
        return isShared() ? std::u16string_view(shared()->characters(), shared()->length)
                          : std::u16string_view(units, units[ShortLength]);
    }

private:
    // Stands where the length of a short text does.
    static constexpr Unicode SharedMark = 0xFFFF;

    struct Shared
    {
        int useCount = 1;
        std::uint32_t length = 0;

        Unicode* characters() { return reinterpret_cast<Unicode*>(this + 1); }
    };

    bool isShared() const { return units[ShortLength] == SharedMark; }
    Shared* shared() const
    {
        Shared* text;
        std::memcpy(&text, units, sizeof text);
        return text;
    }
    void share(std::u16string_view characters);
    void releaseShared();

    alignas(void*) Unicode units[ShortLength + 1] = {};
};
static_assert(sizeof(TokenText) == 16);
