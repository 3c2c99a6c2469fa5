// Text that is written but not yet cut into lines, with what the line cutter has to know about it.
#pragma once

#include <cstdint>
#include <cstring>
#include <memory>
#include <span>
#include <string_view>

// How a character may be parted from the next: its nesting level, and whether it stands in a unit, in which
// only a backslash can end a line.
class BreakAttribute
{
public:
    static constexpr int DeepestLevel = 126;

    constexpr BreakAttribute() = default;
    constexpr BreakAttribute(int level, bool isUnit) : bits(std::uint8_t(int(isUnit) << 7 | level)) {}
    // No line may end there at all.
    static constexpr BreakAttribute unbreakable() { return {127, false}; }
    // The text itself ends a line.
    static constexpr BreakAttribute lineEnd() { return {127, true}; }

    constexpr int level() const { return bits & 127; }
    constexpr bool isUnit() const { return bits >> 7; }
    constexpr bool isUnbreakable() const { return *this == unbreakable(); }
    constexpr bool isLineEnd() const { return *this == lineEnd(); }
    // Where a line can end without a backslash these are the levels, elsewhere more than any level.
    constexpr std::uint8_t rank() const { return bits; }
    friend constexpr bool operator==(BreakAttribute, BreakAttribute) = default;

private:
    std::uint8_t bits = 0;
};

class PendingText
{
public:
    std::string_view text() const { return {bytes.get(), size}; }
    // One for each byte, as far as the text was added with them.
    std::span<const BreakAttribute> attributes() const { return {byteAttributes.get(), size}; }
    bool isEmpty() const { return size == 0; }

    // A place to write n bytes to, also none; add() then says how many there were.
    char* makeRoom(std::size_t n)
    {
        if (n >= capacity - size) [[unlikely]]
            grow(n);
        return bytes.get() + size;
    }
    void add(std::size_t n) { size += n; }
    void add(std::size_t n, BreakAttribute attribute)
    {
        // Most pieces are short, and their lengths follow no pattern.
        BreakAttribute* const to = byteAttributes.get() + size;
        std::memset(static_cast<void*>(to), attribute.rank(), Slack);
        if (n > Slack) [[unlikely]]
            std::memset(static_cast<void*>(to + Slack), attribute.rank(), n - Slack);
        size += n;
    }
    void append(std::string_view text, BreakAttribute attribute)
    {
        std::memcpy(makeRoom(text.size()), text.data(), text.size());
        add(text.size(), attribute);
    }

    void removeFront(std::size_t n);

private:
    static constexpr std::size_t Slack = 16;

    void grow(std::size_t n);

    std::unique_ptr<char[]> bytes;
    std::unique_ptr<BreakAttribute[]> byteAttributes; // with some more room
    std::size_t size = 0, capacity = 0;
};
