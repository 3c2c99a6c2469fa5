// Text that is written but not yet cut into lines, with what the line breaker has to know about it.
#pragma once

#include <cstdint>
#include <cstring>
#include <memory>
#include <span>
#include <string_view>

// How a stretch of text may be broken: its nesting level, and whether it is one unit, in which only a
// backslash can end a line.
class BreakAttribute
{
public:
    static constexpr int DeepestLevel = 126;

    constexpr BreakAttribute() = default;
    constexpr BreakAttribute(int level, bool isUnit) : bits(std::uint8_t(level << 1 | int(isUnit))) {}
    // No line may end there at all.
    static constexpr BreakAttribute unbreakable() { return {127, false}; }
    // The text itself ends a line.
    static constexpr BreakAttribute lineEnd() { return {127, true}; }

    constexpr int level() const { return bits >> 1; }
    constexpr bool isUnit() const { return bits & 1; }
    constexpr bool isUnbreakable() const { return *this == unbreakable(); }
    constexpr bool isLineEnd() const { return *this == lineEnd(); }
    friend constexpr bool operator==(BreakAttribute, BreakAttribute) = default;

private:
    std::uint8_t bits = 0;
};

struct TextRun
{
    int end = 0;
    BreakAttribute attribute;
};

class PendingText
{
public:
    std::string_view text() const { return {bytes.get(), size}; }
    std::span<const TextRun> runs() const { return {textRuns.get(), runCount}; }
    bool isEmpty() const { return size == 0; }

    // A place to write n bytes to; add() then says how many there were. Runs are only kept for text that is
    // added with an attribute, which is all or none.
    char* makeRoom(std::size_t n)
    {
        if (n > capacity - size)
            grow(n);
        return bytes.get() + size;
    }
    void add(std::size_t n) { size += n; }
    void add(std::size_t n, BreakAttribute attribute)
    {
        if (n == 0)
            return;
        size += n;
        if (runCount == runCapacity) [[unlikely]]
            growRuns();
        // Without a branch: whether the attribute changes is as good as chance.
        runCount += std::size_t(runCount == 0) | std::size_t(lastAttribute != attribute);
        textRuns[runCount - 1] = {int(size), attribute};
        lastAttribute = attribute;
    }
    void append(std::string_view text, BreakAttribute attribute)
    {
        std::memcpy(makeRoom(text.size()), text.data(), text.size());
        add(text.size(), attribute);
    }

    void removeFront(std::size_t n);

private:
    void grow(std::size_t n);
    void growRuns();

    std::unique_ptr<char[]> bytes;
    std::size_t size = 0, capacity = 0;
    std::unique_ptr<TextRun[]> textRuns;
    std::size_t runCount = 0, runCapacity = 0;
    BreakAttribute lastAttribute; // of the last run
};
