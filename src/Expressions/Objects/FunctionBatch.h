// Functions on their way into the table, for readers that make many. To look one up means to wait for memory,
// so they are gathered until there are enough of them; then, while one is entered, the places that the table
// has for the next ones are fetched, and the expressions that stand there already.
#pragma once

#include "Expressions/Objects/ExprTable.h"

class FunctionBatch
{
public:
    // An expression with a reference, perhaps one that is not in the table yet, and what a function around it
    // needs to know of it. Two words, which move in registers.
    class Part
    {
    public:
        Part() = default;
        Part(ExprObject const* expression, FunctionTraits traits, bool mayPack)
            : expression(expression), traits(traits.hash | std::uint64_t(traits.depth) << 32 |
                                             std::uint64_t(traits.flags) << 48 | std::uint64_t(mayPack) << 56)
        {}

        std::uint32_t hash() const { return std::uint32_t(traits); }
        int depth() const { return std::uint16_t(traits >> 32); }
        // It is a number or an array.
        bool mayPack() const { return traits >> 56 != 0; }

        ExprObject const* expression = nullptr;

    private:
        friend class FunctionBatch;
        static std::uint8_t flagsIn(std::uint64_t traits) { return std::uint8_t(traits >> 48); }

        std::uint64_t traits = 0;
    };
    // Takes the reference over.
    static Part partOf(ExprRef expression);

    FunctionBatch() = default;
    FunctionBatch(FunctionBatch const&) = delete;
    FunctionBatch& operator=(FunctionBatch const&) = delete;

    // The function of these parts, whose first is the head. Takes over their references.
    Part add(std::span<Part const> parts);
    // Enters all that waits, and gives the part's reference to the caller. Every part must come back this
    // way, or become part of a function.
    ExprRef finish(Part const& part);

private:
    static constexpr std::size_t mostWaiting = 1024;

    Part addRare(std::span<Part const> parts);
    void enterWaiting();
    // An equal function was there already: what waited for it finds the way through this one.
    static void replace(FunctionExpr const* function, ExprObject const* known);
    static ExprObject const* resolved(ExprObject const* part);

    FunctionExpr const* waiting[mostWaiting];
    std::size_t waitingCount = 0;
};
