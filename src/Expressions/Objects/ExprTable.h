// The one table of all expressions. Whoever makes an expression asks here, and gets the object that is equal
// already, or a new one. The table itself holds no references.
#pragma once

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/Objects/ExprClasses.h"
#include "Foundation/Hash.h"

#include <algorithm>
#include <bit>

class FunctionHash
{
public:
    explicit FunctionHash(std::size_t partCount) : mixed(partCount) {}
    void add(std::uint32_t hashOfPart) { mixed = (mixed ^ hashOfPart) * 0x9E3779B97F4A7C15; }
    std::uint32_t value(ExprKind kind) const { return HashWord(mixed ^ std::uint64_t(kind)); }

private:
    std::uint64_t mixed;
};

class ExprTable
{
public:
    static ExprRef text(ExprKind kind, std::string_view text);
    static ExprRef integer(int value);
    static ExprRef real(double value);
    // Takes over the references in `parts`, whose first is the head.
    static ExprRef function(ExprKind kind, std::span<ExprObject const* const> parts);
    static ExprRef function(ExprKind kind, FunctionTraits const& traits,
                            std::span<ExprObject const* const> parts);
    static ExprRef packedArray(PackedElement type, std::span<int const> dimensions, void const* data);

    static void remove(ExprObject const* expression);

    // An expression with this hash will be asked for soon: the second step looks at what the first one
    // fetched.
    static void prefetchPlace(std::uint32_t hash) { __builtin_prefetch(lineOf(hash)); }
    static void prefetchEqual(std::uint32_t hash)
    {
        Line const* const line = lineOf(hash);
        const std::uint64_t places = lines ? line->placesOf(tagOf(hash)) : 0;
        if (places == 0)
            return;
        // A small function may stand across two cache lines.
        char const* const expression = reinterpret_cast<char const*>(line->expressions[firstOf(places)]);
        __builtin_prefetch(expression);
        __builtin_prefetch(expression + 32);
    }

private:
    // A cache line holds seven expressions and a byte of the hash of each, so that a look at eight bytes
    // tells which of them may be the one. An expression stands in the line that its hash names, or in the
    // first one behind it that had room: every line counts those that went past it.
    struct alignas(64) Line
    {
        static constexpr int size = 7;
        static constexpr int countShift = 8 * size;
        static constexpr std::uint64_t eachByte = 0x0101010101010101;

        std::uint64_t tags; // 0 for a free place; the count in the last byte
        ExprObject const* expressions[size];

        // The places with this tag, as the top bits of their bytes.
        std::uint64_t placesOf(std::uint8_t tag) const
        {
            constexpr std::uint64_t lowBits = 0x7F * eachByte;
            const std::uint64_t difference = tags ^ tag * eachByte;
            return ~(((difference & lowBits) + lowBits) | difference | lowBits) & 0x0080808080808080;
        }
        bool wasPassed() const { return tags >> countShift != 0; }
        void countPassing(int change);
        void put(int place, std::uint8_t tag, ExprObject const* expression);
    };
    static int firstOf(std::uint64_t places) { return std::countr_zero(places) / 8; }
    static std::uint8_t tagOf(std::uint32_t hash) { return std::max<std::uint8_t>(std::uint8_t(hash), 1); }

    static Line* lineOf(std::uint32_t hash) { return lines + ((std::uint64_t(hash) * lineCount) >> 32); }
    static Line* next(Line* line) { return line + 1 == lines + lineCount ? lines : line + 1; }

    template <class Equal>
    static ExprObject const* find(std::uint32_t hash, Equal equal);
    template <class Equal, class Make>
    static ExprRef share(std::uint32_t hash, Equal equal, Make make);
    static void insert(ExprObject const* expression);
    static void insert(ExprObject const* expression, Line* line);
    static void grow();

    static Line* lines;
    static std::size_t lineCount;
    static std::size_t used;
};

// The function, or the array that takes its place. Takes over the references in `parts`, whose first is the
// head.
ExprRef MakeNormalExpr(std::span<ExprObject const* const> parts);
// Whether functions with this head may stand for arrays.
inline bool MayBeArray(ExprObject const* head)
{
    return head == BuiltinSymbol(Symbol::SparseArray);
}
