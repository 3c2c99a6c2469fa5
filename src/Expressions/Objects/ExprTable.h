// The one table of all expressions. Whoever makes an expression asks here, and gets the object that is equal
// already, or a new one. The table itself holds no references.
#pragma once

#include "Expressions/Objects/ExprClasses.h"

class ExprTable
{
public:
    static ExprRef text(ExprKind kind, std::string_view text);
    static ExprRef integer(int value);
    static ExprRef real(double value);
    // Takes over the references in `parts`, whose first is the head.
    static ExprRef function(ExprKind kind, std::span<ExprObject const* const> parts);
    static ExprRef packedArray(PackedElement type, std::span<int const> dimensions, void const* data);

    static void remove(ExprObject const* expression);

private:
    // An address, whose upper 16 bits are free on this platform, with as many bits of the hash: most
    // expressions that differ are told apart without a look at them.
    using Slot = std::uint64_t;
    static constexpr Slot empty = 0, removed = 1;
    static constexpr int tagShift = 48;

    static Slot tagOf(std::uint32_t hash) { return Slot(hash) << tagShift; }
    static ExprObject const* expressionIn(Slot slot)
    {
        return reinterpret_cast<ExprObject const*>(slot & ((Slot(1) << tagShift) - 1));
    }
    static std::size_t homeOf(std::uint32_t hash)
    {
        return std::size_t((std::uint64_t(hash) * capacity) >> 32);
    }
    static std::size_t next(std::size_t place) { return place + 1 == capacity ? 0 : place + 1; }

    template <class Equal, class Make>
    static ExprRef share(std::uint32_t hash, Equal equal, Make make);
    static void rebuild();

    static Slot* slots;
    static std::size_t capacity;
    static std::size_t live;
    static std::size_t used; // with the places of removed expressions
};

// The function, or the array that takes its place. Takes over the references in `parts`, whose first is the
// head.
ExprRef MakeNormalExpr(std::span<ExprObject const* const> parts);
