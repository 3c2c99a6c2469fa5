#include "Expressions/Objects/ExprTable.h"

#include "Expressions/BuiltinSymbols.h"
#include "Foundation/Hash.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/Memory.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <new>
#include <random>

namespace {

std::uint8_t flagsOfText(ExprKind kind, std::string_view text)
{
    const bool isPlain =
        std::ranges::all_of(text, [](char c) { return c >= ' ' && c < 0x7F && c != '"' && c != '\\'; });
    const bool isDynamic = kind == ExprKind::Symbol && text == "Dynamic";
    return (isPlain ? ExprFlag::PlainText : 0) | (isDynamic ? ExprFlag::ContainsDynamic : 0);
}

}

TextExpr::TextExpr(ExprKind kind, std::uint32_t hash, std::string_view text, char const* interned)
    : ExprAccess(kind, flagsOfText(kind, text), 0, hash, int(text.size())), characters(interned)
{
    if (interned) {
        detail |= ExprFlag::InternedText;
        return;
    }
    char* const copy = reinterpret_cast<char*>(this + 1);
    std::memcpy(copy, text.data(), text.size());
    copy[text.size()] = 0;
    characters = copy;
}

PackedArrayExpr::PackedArrayExpr(std::uint32_t hash, PackedElement type, std::span<int const> dimensions,
                                 void const* data, std::size_t byteCount)
    : ExprAccess(ExprKind::PackedArray, std::uint8_t(type), std::uint16_t(dimensions.size()), hash,
                 int(dimensions.size()))
{
    std::memcpy(static_cast<void*>(this + 1), dimensions.data(), dimensions.size_bytes());
    char* to = place();
    if (isLarge(byteCount)) {
        to = static_cast<char*>(AllocateBlock(byteCount));
        ::new (sharedElements())
            SharedElements(to, [byteCount](char* block) { ReleaseBlock(block, byteCount); });
    }
    std::memcpy(to, data, byteCount);
    elements = to;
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

ExprTable::Line* ExprTable::lines;
std::size_t ExprTable::lineCount;
std::size_t ExprTable::used;
std::size_t ExprTable::removedSinceRebuild;
bool ExprTable::hasLostCount;

namespace {

template <class Expr, class... Arguments>
ExprObject const* make(std::size_t size, Arguments&&... arguments)
{
    return ::new (AllocateBlock(size)) Expr(std::forward<Arguments>(arguments)...);
}

constexpr std::size_t fewestLines = 512;

bool hasParts(ExprObject const* expression)
{
    return expression->isCall() || expression->isSparseArray();
}

// Nobody can write a document whose texts and arrays all have the same hash.
std::uint64_t seed()
{
    static const std::uint64_t value = std::uint64_t(std::random_device()()) << 32 | std::random_device()();
    return value;
}

std::uint64_t mixWithSeed(std::uint64_t hash, std::uint64_t word)
{
    return MixHash(hash, word ^ seed());
}

// Each kind has hashes of its own.
std::uint32_t hashWith(ExprKind kind, std::uint64_t data)
{
    return std::uint32_t(mixWithSeed(std::uint64_t(kind) + 1, data) >> 32);
}

std::uint64_t hashOfBlock(void const* data, std::size_t size)
{
    char const* at = static_cast<char const*>(data);
    std::uint64_t hash = size, word = 0;
    for (; size > sizeof word; size -= sizeof word, at += sizeof word) {
        std::memcpy(&word, at, sizeof word);
        hash = mixWithSeed(hash, word);
    }
    word = 0;
    std::memcpy(&word, at, size);
    return mixWithSeed(hash, word);
}

}

void ExprTable::Line::put(int place, std::uint8_t tag, ExprObject const* expression)
{
    tags = (tags & ~(std::uint64_t(0xFF) << 8 * place)) | std::uint64_t(tag) << 8 * place;
    expressions[place] = expression;
}

// A count that has reached its limit stays there until the table is built anew.
void ExprTable::Line::countPassing(int change)
{
    if (tags >> countShift == 0xFF)
        hasLostCount = true;
    else
        tags += std::uint64_t(std::int64_t(change)) << countShift;
}

// The expression with this hash for which `equal` holds; null when there is none.
template <class Equal>
inline ExprObject const* ExprTable::find(std::uint32_t hash, Equal equal)
{
    if (!lines) [[unlikely]]
        makeRoomFor(0);
    Line* const first = lineOf(hash);
    Line* line = first;
    do {
        for (std::uint64_t places = line->placesOf(tagOf(hash)); places != 0; places &= places - 1)
            if (ExprObject const* const expression = line->expressions[firstOf(places)]; equal(expression))
                return expression;
        if (!line->wasPassed()) [[likely]]
            return nullptr;
        line = next(line);
    } while (line != first);
    return nullptr;
}

// That expression, or what `make` makes.
template <class Equal, class Make>
ExprRef ExprTable::share(std::uint32_t hash, Equal equal, Make make)
{
    if (ExprObject const* const known = find(hash, equal))
        return known;
    ExprObject const* const made = make();
    insert(made, hash);
    return ExprRef::adopt(made);
}

inline ExprTable::FunctionKey::FunctionKey(ExprKind kind, Parts parts) : kind(kind), parts(parts)
{
    std::uint64_t mixed = 0, depthAndIndex = 0;
    for (std::size_t i = 0; i < parts.size(); ++i) {
        mixed = (mixed ^ reinterpret_cast<std::uintptr_t>(parts[i])) * 0x9E3779B97F4A7C15;
        depthAndIndex = std::max(depthAndIndex, std::uint64_t(parts[i]->depth) << 32 | i);
    }
    hash = std::uint32_t(mixed >> 32);
    ExprObject const* const deepest = parts[std::uint32_t(depthAndIndex)];
    depth = deepest->depth;
    keeper = deepest->isCall() ? AsFunction(deepest) : nullptr;
}

inline bool ExprTable::FunctionKey::fits(ExprObject const* function) const
{
    if (function->kind() != kind || std::size_t(function->number) + 1 != parts.size())
        return false;
    ExprObject const* const* other = AsFunction(function)->parts().data();
    for (ExprObject const* part : parts)
        if (part != *other++)
            return false;
    return true;
}

void ExprTable::insert(ExprObject const* expression, std::uint32_t hash)
{
    // Lines that lost count are passed for nothing once their neighbours' expressions are gone.
    if (used >= room() || (hasLostCount && removedSinceRebuild > lineCount)) [[unlikely]]
        makeRoomFor(std::max(used * 3 / 2, hasLostCount ? room() : 0));
    Line* line = lineOf(hash);
    ++used;
    std::uint64_t free;
    while ((free = line->placesOf(0)) == 0)
        [[unlikely]]
        {
            line->countPassing(1);
            line = next(line);
        }
    line->put(firstOf(free), tagOf(hash), expression);
}

void ExprTable::expect(std::size_t count)
{
    // A table that an earlier document has left large would be slow to look into.
    const std::size_t wanted = used + count;
    if (wanted > room() || (count > std::max(used, fewestLines * Line::size) && wanted < room() / 4))
        makeRoomFor(std::max(wanted, used * 3 / 2));
    // In their order the lines come from memory at once; one by one each would be waited for.
    if (count >= lineCount)
        for (Line const& line : std::span(lines, lineCount))
            __builtin_prefetch(&line);
}

[[gnu::noinline]] void ExprTable::makeRoomFor(std::size_t count)
{
    const std::span<Line> oldLines(lines, lineCount);
    const std::size_t newCount = std::max(fewestLines, count * 8 / 7 / Line::size + 1);
    lines = new Line[newCount]();
    lineCount = newCount;
    used = removedSinceRebuild = 0;
    hasLostCount = false;
    for (std::size_t i = 0; i < oldLines.size(); ++i) {
        // The hashes come from the expressions; those of the lines to come are fetched meanwhile.
        if (i + 2 < oldLines.size())
            for (ExprObject const* expression : oldLines[i + 2].expressions)
                __builtin_prefetch(expression);
        for (ExprObject const* expression : oldLines[i].expressions)
            if (expression)
                insert(expression, hasParts(expression)
                                       ? FunctionKey(expression->kind(), AsFunction(expression)->parts()).hash
                                       : expression->hashValue);
    }
    delete[] oldLines.data();
}

void ExprTable::remove(ExprObject const* expression)
{
    if (!hasParts(expression))
        return removeFromLines(expression, expression->hashValue);
    const FunctionKey key(expression->kind(), AsFunction(expression)->parts());
    if (key.keeper && key.keeper->user == expression)
        key.keeper->user = nullptr;
    else
        removeFromLines(expression, key.hash);
}

void ExprTable::removeFromLines(ExprObject const* expression, std::uint32_t hash)
{
    --used;
    ++removedSinceRebuild;
    for (Line* line = lineOf(hash);; line = next(line)) {
        for (std::uint64_t places = line->placesOf(tagOf(hash)); places != 0; places &= places - 1)
            if (line->expressions[firstOf(places)] == expression) {
                line->put(firstOf(places), 0, nullptr);
                return;
            }
        line->countPassing(-1);
    }
}

namespace {

char const* internedText(ExprKind kind, std::string_view text)
{
    if (kind == ExprKind::Symbol)
        return InternText(text);
    return kind == ExprKind::String && text.size() <= TextExpr::longestKnown ? FindInternedText(text)
                                                                             : nullptr;
}

}

ExprRef ExprTable::text(ExprKind kind, std::string_view text)
{
    const std::uint32_t hash = hashWith(kind, hashOfBlock(text.data(), text.size()));
    return share(
        hash, [&](ExprObject const* other) { return other->kind() == kind && AsText(other)->view() == text; },
        [&] {
            char const* const interned = internedText(kind, text);
            return make<TextExpr>(TextExpr::sizeFor(text.size(), interned), kind, hash, text, interned);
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

ExprRef ExprTable::function(ExprKind kind, Parts parts)
{
    ExprRef function = borrowFunction(kind, parts);
    for (ExprObject const* part : parts)
        part->release();
    return function;
}

inline ExprObject const* ExprTable::findFunction(FunctionKey const& key)
{
    if (FunctionExpr const* const keeper = key.keeper) {
        if (keeper->hashValue == key.hash && keeper->user && key.fits(keeper->user))
            return keeper->user;
        if (!keeper->hasFlag(ExprFlag::HasUsersInTable))
            return nullptr;
    }
    return find(key.hash, [&](ExprObject const* other) { return key.fits(other); });
}

inline ExprObject const* ExprTable::makeFunction(FunctionKey const& key)
{
    const int argumentCount = int(key.parts.size()) - 1;
    void* const place = AllocateBlock(FunctionExpr::sizeFor(argumentCount));
    ExprObject const** next = FunctionExpr::partsAt(place);
    std::uint8_t flags = 0;
    for (ExprObject const* part : key.parts) {
        *next++ = part;
        part->retain();
        flags |= part->detail;
    }
    FunctionExpr const* const made =
        ::new (place) FunctionExpr(key.kind, flags & ExprFlag::ContainsDynamic, key.depth + 1, argumentCount);
    made->referenceCount = 0;
    if (key.keeper && !key.keeper->user) {
        key.keeper->user = made;
        key.keeper->hashValue = key.hash;
        return made;
    }
    if (key.keeper)
        key.keeper->detail |= ExprFlag::HasUsersInTable;
    insert(made, key.hash);
    return made;
}

[[gnu::flatten]] ExprObject const* ExprTable::borrowFunction(ExprKind kind, Parts parts)
{
    const auto borrow = [=](std::size_t count) {
        const FunctionKey key(kind, parts.first(count));
        if (ExprObject const* const known = findFunction(key))
            return known;
        return key.depth < MaxExpressionDepth ? makeFunction(key) : BuiltinSymbol(Symbol::Failed);
    };
    // Half of all boxes are rows of one list, most lists hold an operator between two operands. With their
    // counts known the compiler writes no loops.
    return parts.size() == 2 ? borrow(2) : parts.size() == 4 ? borrow(4) : borrow(parts.size());
}

ExprRef ExprTable::packedArray(PackedElement type, std::span<int const> dimensions, void const* data)
{
    std::size_t byteCount = std::size_t(PackedArrayExpr::elementSize(type));
    for (const int dimension : dimensions)
        byteCount *= std::size_t(dimension);
    const std::uint32_t hash =
        hashWith(ExprKind::PackedArray, MixHash(hashOfBlock(dimensions.data(), dimensions.size_bytes()),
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
static_assert(sizeof(DeadFunction) <= sizeof(FunctionExpr));

constinit DeadFunction* firstDead = nullptr;
constinit bool isReleasing = false;

}

void ExprObject::deleteShared() const
{
    ExprTable::remove(this);
    void* const place = const_cast<ExprObject*>(this);
    if (isPackedArray()) {
        const std::size_t size = AsPacked(this)->blockSize();
        std::destroy_at(AsPacked(this));
        ReleaseBlock(place, size);
        return;
    }
    if (!hasParts(this)) {
        ReleaseBlock(place, SizeOfExprObject(this));
        return;
    }
    const int count = number;
    firstDead = ::new (place) DeadFunction{firstDead, count};
    if (std::exchange(isReleasing, true))
        return;
    while (DeadFunction* const dead = firstDead) {
        firstDead = dead->next;
        ExprObject const* const* const parts = FunctionExpr::partsAt(dead);
        for (int i = 0; i <= dead->count; ++i)
            parts[i]->release();
        ReleaseBlock(dead, FunctionExpr::sizeFor(dead->count));
    }
    isReleasing = false;
}
