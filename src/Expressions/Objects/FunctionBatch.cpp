#include "Expressions/Objects/FunctionBatch.h"

#include "Foundation/Memory.h"

#include <algorithm>
#include <vector>

FunctionBatch::Part FunctionBatch::partOf(ExprRef expression)
{
    ExprAccess const& part = ExprAccess::of(expression.get());
    const bool mayPack = part.isMachineInteger() || part.isMachineReal() || part.isPackedArray();
    const std::uint8_t flags = part.containsDynamic() ? ExprFlag::ContainsDynamic : 0;
    return Part(expression.detach(), {part.hash(), std::uint16_t(part.levels()), flags}, mayPack);
}

FunctionBatch::Part FunctionBatch::add(std::span<Part const> parts)
{
    if (waitingCount == mostWaiting) [[unlikely]]
        enterWaiting();
    const int argumentCount = int(parts.size()) - 1;
    void* const place = FEAllocN(FunctionExpr::sizeFor(argumentCount));
    ExprObject const** next = FunctionExpr::partsAt(place);
    FunctionHash hash(parts.size());
    int depth = 0;
    int packable = 0;
    std::uint64_t flags = 0;
    for (Part const& part : parts) {
        *next++ = part.expression;
        hash.add(part.hash());
        depth = std::max(depth, part.depth());
        packable += part.mayPack();
        flags |= part.traits;
    }
    ExprObject const* const head = parts[0].expression;
    const bool mayBeArray =
        (packable == argumentCount && packable > 0 && head == BuiltinSymbol(Symbol::List)) ||
        head == BuiltinSymbol(Symbol::SparseArray);
    if (mayBeArray || depth >= MaxExpressionDepth) [[unlikely]] {
        FEFreeN(place, FunctionExpr::sizeFor(argumentCount));
        return addRare(parts);
    }
    const FunctionTraits traits{hash.value(ExprKind::Function), std::uint16_t(depth + 1),
                                Part::flagsIn(flags)};
    FunctionExpr const* const function =
        ::new (place) FunctionExpr(ExprKind::Function, traits, argumentCount);
    waiting[waitingCount++] = function;
    return Part(function, traits, false);
}

// What may become an array, or nothing at all, is made on the spot.
FunctionBatch::Part FunctionBatch::addRare(std::span<Part const> parts)
{
    enterWaiting();
    std::vector<ExprObject const*> expressions;
    for (Part const& part : parts)
        expressions.push_back(resolved(part.expression));
    return partOf(MakeNormalExpr(expressions));
}

ExprRef FunctionBatch::finish(Part const& part)
{
    enterWaiting();
    return ExprRef::adopt(resolved(part.expression));
}

void FunctionBatch::enterWaiting()
{
    constexpr std::size_t fetchedPlaces = 32, fetchedExpressions = 16;
    const auto hashAt = [this](std::size_t i) { return waiting[std::min(i, waitingCount - 1)]->hash(); };
    for (std::size_t i = 0; i < waitingCount; ++i) {
        ExprTable::prefetchPlace(hashAt(i + fetchedPlaces));
        ExprTable::prefetchEqual(hashAt(i + fetchedExpressions));
        FunctionExpr const* const function = waiting[i];
        ExprObject const** const parts = FunctionExpr::partsAt(const_cast<FunctionExpr*>(function));
        for (int part = 0; part <= function->count(); ++part)
            parts[part] = resolved(parts[part]);
        if (ExprObject const* const known = ExprTable::findOrEnter(function))
            replace(function, known);
    }
    waitingCount = 0;
}

// Without references a function is only the way to its first part.
void FunctionBatch::replace(FunctionExpr const* function, ExprObject const* known)
{
    known->retain();
    std::ranges::for_each(function->parts(), ReleaseExpr);
    FunctionExpr::partsAt(const_cast<FunctionExpr*>(function))[0] = known;
    function->forgetReferences();
}

inline ExprObject const* FunctionBatch::resolved(ExprObject const* part)
{
    if (ExprAccess::of(part).hasReferences()) [[likely]]
        return part;
    FunctionExpr const* const replaced = AsFunction(part);
    ExprObject const* const known = replaced->parts()[0];
    FEFreeN(const_cast<FunctionExpr*>(replaced), replaced->size());
    return known;
}
