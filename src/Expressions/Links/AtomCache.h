// The short symbols and strings that a reader met last. Boxes consist of the same few again and again: they
// are found here by their bytes, which fit two words.
#pragma once

#include "Expressions/Objects/FunctionBatch.h"
#include "Synaptor/Tokens/TokenFormat.h"

#include <array>
#include <memory>

class AtomCache
{
public:
    using Part = FunctionBatch::Part;

    AtomCache() = default;
    ~AtomCache();
    AtomCache(AtomCache const&) = delete;
    AtomCache& operator=(AtomCache const&) = delete;

    // The symbol, or the string of these bytes, with a reference for the caller.
    Part make(TokenKind kind, std::string_view text);
    // The same for a text at which sixteen bytes can be read.
    Part find(TokenKind kind, std::string_view text)
    {
        if (text.size() > longest || !entries) [[unlikely]]
            return make(kind, text);
        const Key key = keyOf(kind, text);
        Entry& entry =
            (*entries)[(key.first ^ key.last ^ key.kindAndLength) * 0x9E3779B97F4A7C15 >> indexShift];
        if (entry.key != key) [[unlikely]]
            replace(entry, key, text);
        entry.part.expression->retain();
        return entry.part;
    }

private:
    static constexpr std::size_t longest = 16;
    static constexpr int indexShift = 54;
    static constexpr int worthwhile = 64; // texts, before there is a cache

    struct Key
    {
        std::uint64_t first, last, kindAndLength;
        friend bool operator==(Key const&, Key const&) = default;
    };
    struct Entry
    {
        Key key{};
        Part part{};
    };

    static Key keyOf(TokenKind kind, std::string_view text)
    {
        const auto wordAt = [&](std::size_t at, std::size_t length) {
            return ReadUnaligned<std::uint64_t>(text.data() + at) << (64 - 8 * length);
        };
        const std::size_t length = text.size();
        return {length == 0 ? 0 : wordAt(0, std::min<std::size_t>(length, 8)),
                length > 8 ? wordAt(8, length - 8) : 0, std::uint64_t(kind) << 8 | length};
    }
    void replace(Entry& entry, Key const& key, std::string_view text);

    int made = 0;
    std::unique_ptr<std::array<Entry, 1 << (64 - indexShift)>> entries;
};
