// Functions on their way into the table, for readers that make many. To look one up means to wait for memory,
// so they are gathered until there are enough of them, while the places that the table has for them are
// fetched; then, while one is entered, the expressions that stand there already are fetched for the next
// ones. Only those that are new become objects.
#pragma once

#include "Expressions/Objects/ExprTable.h"

#include <memory>

class FunctionBatch
{
    // A function that is not entered yet. Its parts follow.
    struct Waiting
    {
        ExprObject const* entered; // the object, once there is one
        FunctionTraits traits;
        int partCount;

        ExprObject const** parts() { return reinterpret_cast<ExprObject const**>(this + 1); }
    };

public:
    // An expression with a reference, perhaps one that waits, and what a function around it needs to know of
    // it. Two words, which move in registers.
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

    FunctionBatch();
    FunctionBatch(FunctionBatch const&) = delete;
    FunctionBatch& operator=(FunctionBatch const&) = delete;

    // The function of these parts, whose first is the head. Takes over their references. False when it cannot
    // wait here: then its owner enters all that waits, settles every part that it still holds, and makes the
    // function by `addSettled`.
    bool add(std::span<Part const> parts, Part& function);
    void enterWaiting();
    static void settle(Part& part) { part.expression = resolved(part.expression); }
    static Part addSettled(std::span<Part const> parts);

private:
    static constexpr std::size_t mostWaiting = 1024, roomSize = 64 * 1024;

    static std::size_t sizeFor(std::size_t partCount)
    {
        return sizeof(Waiting) + partCount * sizeof(ExprObject const*);
    }
    // Addresses of those that wait are odd.
    static ExprObject const* resolved(ExprObject const* part)
    {
        const auto address = reinterpret_cast<std::uintptr_t>(part);
        return address & 1 ? reinterpret_cast<Waiting const*>(address - 1)->entered : part;
    }

    std::unique_ptr<char[]> room;
    char* end;
    std::size_t count = 0;
    Waiting* waiting[mostWaiting];
};
