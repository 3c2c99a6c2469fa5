#include "Expressions/Objects/ExprTable.h"

#include "Expressions/BuiltinSymbols.h"
#include "Foundation/Hash.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/Memory.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <new>

TextExpr::TextExpr(ExprKind kind, std::uint32_t hash, std::string_view text, char const* interned)
    : ExprAccess(kind, 0, 0, hash, int(text.size())), characters(interned)
{
    if (interned)
        return;
    char* const copy = reinterpret_cast<char*>(this + 1);
    std::memcpy(copy, text.data(), text.size());
    copy[text.size()] = 0;
    characters = copy;
}

FunctionExpr::FunctionExpr(ExprKind kind, std::uint32_t hash, std::uint8_t flags, std::uint16_t depth,
                           std::span<ExprObject const* const> parts)
    : ExprAccess(kind, flags, depth, hash, int(parts.size()) - 1)
{
    std::memcpy(static_cast<void*>(this + 1), parts.data(), parts.size_bytes());
}

PackedArrayExpr::PackedArrayExpr(std::uint32_t hash, PackedElement type, std::span<int const> dimensions,
                                 void const* data, std::size_t byteCount)
    : ExprAccess(ExprKind::PackedArray, std::uint8_t(type), std::uint16_t(dimensions.size()), hash,
                 int(dimensions.size()))
{
    std::memcpy(static_cast<void*>(this + 1), dimensions.data(), dimensions.size_bytes());
    std::memcpy(reinterpret_cast<char*>(this) + dataOffset(number), data, byteCount);
}

int PackedArrayExpr::elementSize(PackedElement type)
{
    switch (type) {
    case PackedElement::Real:
        return sizeof(double);
    case PackedElement::Integer:
        return sizeof(int);
    default:
        return 1;
    }
}

std::size_t PackedArrayExpr::dataOffset(int rank)
{
    return (sizeof(PackedArrayExpr) + std::size_t(rank) * sizeof(int) + 7) / 8 * 8;
}

std::size_t PackedArrayExpr::elementCount() const
{
    std::size_t count = 1;
    for (const int dimension : dimensions())
        count *= std::size_t(dimension);
    return count;
}

double PackedArrayExpr::realAt(std::size_t index) const
{
    switch (type()) {
    case PackedElement::Real:
        return static_cast<double const*>(data())[index];
    case PackedElement::Integer:
        return static_cast<int const*>(data())[index];
    default:
        return static_cast<std::uint8_t const*>(data())[index];
    }
}

ExprTable::Slot* ExprTable::slots;
std::size_t ExprTable::capacity;
std::size_t ExprTable::live;
std::size_t ExprTable::used;

namespace {

template <class Expr, class... Arguments>
ExprObject const* make(std::size_t size, Arguments&&... arguments)
{
    return ::new (FEAllocN(size)) Expr(std::forward<Arguments>(arguments)...);
}

// Each kind hashes its data with a seed of its own.
std::uint32_t hashWith(ExprKind kind, std::uint64_t data)
{
    return HashWord(MixHash(std::uint64_t(kind) + 1, data));
}

// A long block is known well enough by its ends.
std::uint32_t hashOfBlock(void const* data, std::size_t size)
{
    constexpr std::size_t end = 512;
    if (size <= 2 * end)
        return HashBytes(data, size);
    return HashBytes(data, end) ^ HashBytes(static_cast<char const*>(data) + size - end, end) * 31;
}

}

// The expression with this hash for which `equal` holds, or what `make` makes.
template <class Equal, class Make>
ExprRef ExprTable::share(std::uint32_t hash, Equal equal, Make make)
{
    if (used * 8 >= capacity * 7) [[unlikely]]
        rebuild();
    const Slot tag = tagOf(hash);
    std::size_t free = capacity;
    std::size_t place = homeOf(hash);
    for (; slots[place] != empty; place = next(place)) {
        const Slot slot = slots[place];
        if (slot == removed)
            free = free == capacity ? place : free;
        else if ((slot ^ tag) >> tagShift == 0 && equal(expressionIn(slot)))
            return expressionIn(slot);
    }
    ExprObject const* const made = make();
    if (!made)
        return nullptr;
    if (free == capacity) {
        free = place;
        ++used;
    }
    slots[free] = tag | reinterpret_cast<Slot>(made);
    ++live;
    return ExprRef::adopt(made);
}

// Drops the places of removed expressions, and makes room for more.
void ExprTable::rebuild()
{
    constexpr std::size_t smallest = 4096, ahead = 8;
    Slot* const oldSlots = slots;
    const std::size_t oldCapacity = capacity;
    const std::size_t newCapacity = std::max(smallest, live * 8 / 5);
    slots = static_cast<Slot*>(FECalloc(sizeof(Slot), newCapacity));
    capacity = newCapacity;
    used = live;
    for (std::size_t i = 0; i < oldCapacity; ++i) {
        if (i + ahead < oldCapacity)
            __builtin_prefetch(expressionIn(oldSlots[i + ahead]));
        if (oldSlots[i] <= removed)
            continue;
        std::size_t place = homeOf(expressionIn(oldSlots[i])->hashValue);
        while (slots[place] != empty)
            place = next(place);
        slots[place] = oldSlots[i];
    }
    FEFree(oldSlots);
}

void ExprTable::remove(ExprObject const* expression)
{
    std::size_t place = homeOf(expression->hashValue);
    while (expressionIn(slots[place]) != expression)
        place = next(place);
    --live;
    slots[place] = removed;
    // Before an empty place nobody needs to walk on.
    if (slots[next(place)] != empty)
        return;
    while (slots[place] == removed) {
        slots[place] = empty;
        --used;
        place = place == 0 ? capacity - 1 : place - 1;
    }
}

ExprRef ExprTable::text(ExprKind kind, std::string_view text)
{
    const std::uint32_t hash = hashWith(kind, HashBytes(text.data(), text.size()));
    return share(
        hash, [&](ExprObject const* other) { return other->kind() == kind && AsText(other)->view() == text; },
        [&] {
            char const* const interned =
                TextExpr::isInterned(kind, text.size()) ? InternCString(text) : nullptr;
            return make<TextExpr>(TextExpr::sizeFor(kind, text.size()), kind, hash, text, interned);
        });
}

ExprRef ExprTable::integer(int value)
{
    const std::uint32_t hash = hashWith(ExprKind::MachineInteger, std::uint32_t(value));
    return share(
        hash, [&](ExprObject const* other) { return other->isMachineInteger() && other->number == value; },
        [&] { return make<MachineIntegerExpr>(sizeof(MachineIntegerExpr), hash, value); });
}

ExprRef ExprTable::real(double value)
{
    const auto bits = std::bit_cast<std::uint64_t>(value);
    const std::uint32_t hash = hashWith(ExprKind::MachineReal, bits);
    return share(
        hash,
        [&](ExprObject const* other) {
            return other->isMachineReal() &&
                   std::bit_cast<std::uint64_t>(static_cast<MachineRealExpr const*>(other)->value()) == bits;
        },
        [&] { return make<MachineRealExpr>(sizeof(MachineRealExpr), hash, value); });
}

ExprRef ExprTable::function(ExprKind kind, std::span<ExprObject const* const> parts)
{
    struct Release
    {
        std::span<ExprObject const* const> parts;
        ~Release()
        {
            for (ExprObject const* part : parts)
                part->release();
        }
    } owned{parts};

    const std::uint32_t hash = hashWith(kind, HashBytes(parts.data(), parts.size_bytes()));
    const ExprRef shared = share(
        hash,
        [&](ExprObject const* other) {
            return other->kind() == kind && std::ranges::equal(AsFunction(other)->parts(), parts);
        },
        [&]() -> ExprObject const* {
            int depth = 0;
            std::uint8_t flags = 0;
            for (ExprObject const* part : parts) {
                depth = std::max(depth, int(part->depth));
                if (part->containsDynamic())
                    flags = ExprFlag::ContainsDynamic;
            }
            if (depth >= MaxExpressionDepth)
                return nullptr;
            ExprObject const* const made =
                make<FunctionExpr>(FunctionExpr::sizeFor(int(parts.size()) - 1), kind, hash, flags,
                                   std::uint16_t(depth + 1), parts);
            owned.parts = {};
            return made;
        });
    return shared ? shared : ExprRef(Symbol::Failed);
}

ExprRef ExprTable::packedArray(PackedElement type, std::span<int const> dimensions, void const* data)
{
    std::size_t byteCount = std::size_t(PackedArrayExpr::elementSize(type));
    for (const int dimension : dimensions)
        byteCount *= std::size_t(dimension);
    const std::uint32_t hash =
        hashWith(ExprKind::PackedArray, MixHash(HashBytes(dimensions.data(), dimensions.size_bytes()),
                                                hashOfBlock(data, byteCount) + std::uint64_t(type)));
    return share(
        hash,
        [&](ExprObject const* other) {
            return other->isPackedArray() && AsPacked(other)->type() == type &&
                   std::ranges::equal(AsPacked(other)->dimensions(), dimensions) &&
                   std::memcmp(AsPacked(other)->data(), data, byteCount) == 0;
        },
        [&] {
            return make<PackedArrayExpr>(PackedArrayExpr::sizeFor(int(dimensions.size()), byteCount), hash,
                                         type, dimensions, data, byteCount);
        });
}

std::size_t SizeOfExprObject(ExprObject const* expression)
{
    switch (expression->kind()) {
    case ExprKind::MachineInteger:
        return sizeof(MachineIntegerExpr);
    case ExprKind::MachineReal:
        return sizeof(MachineRealExpr);
    case ExprKind::Function:
    case ExprKind::SparseArray:
        return AsFunction(expression)->size();
    case ExprKind::PackedArray:
        return AsPacked(expression)->size();
    default:
        return AsText(expression)->size();
    }
}

namespace {

// Takes the place of a function that is gone, until its parts are released: so depth costs no stack.
struct DeadFunction
{
    DeadFunction* next;
    int count;
};
static_assert(sizeof(DeadFunction) == sizeof(FunctionExpr));

constinit DeadFunction* firstDead = nullptr;
constinit bool isReleasing = false;

}

void ExprObject::deleteShared() const
{
    ExprTable::remove(this);
    void* const place = const_cast<ExprObject*>(this);
    if (exprKind != ExprKind::Function && exprKind != ExprKind::SparseArray) {
        FEFreeN(place, SizeOfExprObject(this));
        return;
    }
    const int count = number;
    firstDead = ::new (place) DeadFunction{firstDead, count};
    if (std::exchange(isReleasing, true))
        return;
    while (DeadFunction* const dead = firstDead) {
        firstDead = dead->next;
        const auto parts = reinterpret_cast<ExprObject const* const*>(dead + 1);
        for (int i = 0; i <= dead->count; ++i)
            parts[i]->release();
        FEFreeN(dead, FunctionExpr::sizeFor(dead->count));
    }
    isReleasing = false;
}
