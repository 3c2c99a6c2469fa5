#include "Expressions/Objects/FunctionBatch.h"

#include <algorithm>
#include <vector>

FunctionBatch::FunctionBatch() : room(std::make_unique_for_overwrite<char[]>(roomSize)), end(room.get())
{}

FunctionBatch::Part FunctionBatch::partOf(ExprRef expression)
{
    ExprAccess const& part = ExprAccess::of(expression.get());
    const bool mayPack = part.isMachineInteger() || part.isMachineReal() || part.isPackedArray();
    const std::uint8_t flags = part.containsDynamic() ? ExprFlag::ContainsDynamic : 0;
    return Part(expression.detach(), {part.hash(), std::uint16_t(part.levels()), flags}, mayPack);
}

bool FunctionBatch::add(std::span<Part const> parts, Part& function)
{
    if (count == mostWaiting || std::size_t(room.get() + roomSize - end) < sizeFor(parts.size())) [[unlikely]]
        return false;
    Waiting* const added = reinterpret_cast<Waiting*>(end);
    ExprObject const** next = added->parts();
    FunctionHash hash(parts.size());
    int depth = 0;
    std::size_t packable = 0;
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
        (packable == parts.size() - 1 && packable > 0 && head == BuiltinSymbol(Symbol::List)) ||
        head == BuiltinSymbol(Symbol::SparseArray);
    if (mayBeArray || depth >= MaxExpressionDepth) [[unlikely]]
        return false;
    added->traits = {hash.value(ExprKind::Function), std::uint16_t(depth + 1), Part::flagsIn(flags)};
    ExprTable::prefetchPlace(added->traits.hash);
    added->partCount = int(parts.size());
    waiting[count++] = added;
    end = reinterpret_cast<char*>(next);
    function =
        Part(reinterpret_cast<ExprObject const*>(reinterpret_cast<char*>(added) + 1), added->traits, false);
    return true;
}

FunctionBatch::Part FunctionBatch::addSettled(std::span<Part const> parts)
{
    std::vector<ExprObject const*> expressions;
    for (Part const& part : parts)
        expressions.push_back(part.expression);
    return partOf(MakeNormalExpr(expressions));
}

void FunctionBatch::enterWaiting()
{
    constexpr std::size_t fetched = 32;
    for (std::size_t i = 0; i < std::min(count, fetched); ++i)
        ExprTable::prefetchEqual(waiting[i]->traits.hash);
    for (std::size_t i = 0; i < count; ++i) {
        if (i + fetched < count)
            ExprTable::prefetchEqual(waiting[i + fetched]->traits.hash);
        Waiting& function = *waiting[i];
        const std::span parts(function.parts(), std::size_t(function.partCount));
        for (ExprObject const*& part : parts)
            part = resolved(part);
        function.entered = ExprTable::function(ExprKind::Function, function.traits, parts).detach();
    }
    count = 0;
    end = room.get();
}
