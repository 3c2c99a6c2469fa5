// The one table of all expressions. Whoever makes an expression asks here, and gets the object that is equal
// already, or a new one. The table itself holds no references.
//
// Most functions of a large document stand in one place only, and a look into a large table means waiting for
// memory. So a function keeps one of its users itself: the first whose deepest part it is. What is built on a
// part that was just made is then known to be new, and entered, without a look into the table.
#pragma once

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/Objects/ExprClasses.h"

#include <algorithm>
#include <bit>

class ExprTable
{
public:
    // The first is the head.
    using Parts = std::span<ExprObject const* const>;

    static ExprRef text(ExprKind kind, std::string_view text);
    static ExprRef integer(int value);
    static ExprRef real(double value);
    static ExprRef packedArray(PackedElement type, std::span<int const> dimensions, void const* data);
    // Takes over the references of the parts.
    static ExprRef function(ExprKind kind, Parts parts);
    // For readers, which count no references while they build: the parts are borrowed, and so is the
    // function. A new one has no reference until it becomes a part or the caller takes one.
    static ExprObject const* borrowFunction(ExprKind kind, Parts parts);

    // About so many expressions are to come.
    static void expect(std::size_t count);
    static void remove(ExprObject const* expression);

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

    // Where a function of these parts is looked for.
    struct FunctionKey
    {
        FunctionKey(ExprKind kind, Parts parts);
        bool fits(ExprObject const* function) const;

        ExprKind kind;
        Parts parts;
        std::uint32_t hash;
        int depth;                  // of the deepest part
        FunctionExpr const* keeper; // that part, when it is a function
    };
    static ExprObject const* findFunction(FunctionKey const& key);
    static ExprObject const* makeFunction(FunctionKey const& key);
    static void removeFromLines(ExprObject const* expression, std::uint32_t hash);

    template <class Equal>
    static ExprObject const* find(std::uint32_t hash, Equal equal);
    template <class Equal, class Make>
    static ExprRef share(std::uint32_t hash, Equal equal, Make make);
    static void insert(ExprObject const* expression, std::uint32_t hash);
    static void makeRoomFor(std::size_t count);
    static std::size_t room() { return lineCount * Line::size * 7 / 8; }

    static Line* lines;
    static std::size_t lineCount;
    static std::size_t used;
    static std::size_t removedSinceRebuild;
    static bool hasLostCount; // of those that went past some line
};

// The function, or the array that takes its place. Takes over the references in `parts`, whose first is the
// head.
ExprRef MakeNormalExpr(std::span<ExprObject const* const> parts);
// False when that is surely the function itself.
inline bool MayBeArray(ExprTable::Parts parts)
{
    ExprObject const* const last = parts.back();
    return parts[0] == BuiltinSymbol(Symbol::SparseArray) ||
           ((last->isNumber() || last->isPackedArray()) && parts[0] == BuiltinSymbol(Symbol::List));
}
