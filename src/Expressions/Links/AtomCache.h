// The short symbols and strings that a reader met last. Boxes consist of the same few again and again: they
// are found here by their bytes, which fit two words.
#pragma once

#include "Expressions/ExprObject.h"
#include "Synaptor/Tokens/TokenFormat.h"

#include <array>
#include <memory>
#include <vector>

class AtomCache
{
public:
    // The symbol, or the string of these bytes. It lives at least as long as the cache.
    ExprObject const* make(TokenKind kind, std::string_view text);
    // The same for a text at which sixteen bytes can be read.
    [[gnu::always_inline]] ExprObject const* find(TokenKind kind, std::string_view text)
    {
        if (text.size() > longest || !entries) [[unlikely]]
            return make(kind, text);
        const Key key = keyOf(kind, text);
        Entry& entry =
            entries->texts[(key.first ^ key.last ^ key.kindAndLength) * 0x9E3779B97F4A7C15 >> indexShift];
        if (entry.key != key) [[unlikely]]
            replace(entry, key, text);
        return entry.atom;
    }
    // The string of this one byte, when `find` has met it; else null.
    ExprObject const* knownCharacter(char c) const
    {
        return entries ? entries->characters[std::uint8_t(c)] : nullptr;
    }
    // Lets any expression live as long as the cache.
    ExprObject const* hold(ExprRef expression)
    {
        held.push_back(std::move(expression));
        return held.back().get();
    }

private:
    static constexpr std::size_t longest = 16;
    static constexpr int indexShift = 54;
    static constexpr std::size_t worthwhile = 64; // texts, before there is a cache

    struct Key
    {
        std::uint64_t first, last, kindAndLength;
        friend bool operator==(Key const&, Key const&) = default;
    };
    struct Entry
    {
        Key key{};
        ExprObject const* atom = nullptr;
    };

    struct Entries
    {
        std::array<Entry, 1 << (64 - indexShift)> texts;
        std::array<ExprObject const*, 256> characters{};
    };

    void replace(Entry& entry, Key const& key, std::string_view text);
    static Key keyOf(TokenKind kind, std::string_view text)
    {
        static constexpr auto masks = [] {
            std::array<char, 2 * longest> bytes{};
            for (std::size_t i = 0; i < longest; ++i)
                bytes[i] = char(0xFF);
            return bytes;
        }();
        const auto wordAt = [&](std::size_t at) {
            return ReadUnaligned<std::uint64_t>(text.data() + at) &
                   ReadUnaligned<std::uint64_t>(&masks[longest - text.size() + at]);
        };
        return {wordAt(0), wordAt(8), std::uint64_t(kind) << 8 | text.size()};
    }

    std::vector<ExprRef> held;
    std::unique_ptr<Entries> entries;
};
