#include "Expressions/Objects/ExprTable.h"

#include "Expressions/BuiltinSymbols.h"
#include "Foundation/Hash.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/Memory.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <new>

namespace {

bool isPlainText(std::string_view text)
{
    return std::ranges::all_of(text, [](char c) { return c >= ' ' && c < 0x7F && c != '"' && c != '\\'; });
}

}

TextExpr::TextExpr(ExprKind kind, std::uint32_t hash, std::string_view text, char const* interned)
    : ExprAccess(kind, isPlainText(text) ? ExprFlag::PlainText : std::uint8_t(0), 0, hash, int(text.size())),
      characters(interned)
{
    if (interned)
        return;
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

ExprTable::Line* ExprTable::lines;
std::size_t ExprTable::lineCount;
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

void ExprTable::Line::put(int place, std::uint8_t tag, ExprObject const* expression)
{
    tags = (tags & ~(std::uint64_t(0xFF) << 8 * place)) | std::uint64_t(tag) << 8 * place;
    expressions[place] = expression;
}

// A count that has reached its limit stays there.
void ExprTable::Line::countPassing(int change)
{
    if (tags >> countShift != 0xFF)
        tags += std::uint64_t(std::int64_t(change)) << countShift;
}

// The expression with this hash for which `equal` holds; null when there is none.
template <class Equal>
inline ExprObject const* ExprTable::find(std::uint32_t hash, Equal equal)
{
    if (!lines) [[unlikely]]
        grow();
    for (Line* line = lineOf(hash);; line = next(line)) {
        for (std::uint64_t places = line->placesOf(tagOf(hash)); places != 0; places &= places - 1)
            if (ExprObject const* const expression = line->expressions[firstOf(places)]; equal(expression))
                return expression;
        if (!line->wasPassed()) [[likely]]
            return nullptr;
    }
}

// That expression, or what `make` makes.
template <class Equal, class Make>
ExprRef ExprTable::share(std::uint32_t hash, Equal equal, Make make)
{
    if (ExprObject const* const known = find(hash, equal))
        return known;
    ExprObject const* const made = make();
    insert(made);
    return ExprRef::adopt(made);
}

void ExprTable::insert(ExprObject const* expression)
{
    if (used * 8 >= lineCount * Line::size * 7) [[unlikely]]
        grow();
    insert(expression, lineOf(expression->hashValue));
}

inline void ExprTable::insert(ExprObject const* expression, Line* line)
{
    ++used;
    std::uint64_t free;
    while ((free = line->placesOf(0)) == 0)
        [[unlikely]]
        {
            line->countPassing(1);
            line = next(line);
        }
    line->put(firstOf(free), tagOf(expression->hashValue), expression);
}

void ExprTable::grow()
{
    constexpr std::size_t fewestLines = 512;
    const std::span<Line> oldLines(lines, lineCount);
    lineCount = std::max(fewestLines, lineCount * 3 / 2);
    lines = static_cast<Line*>(std::aligned_alloc(sizeof(Line), lineCount * sizeof(Line)));
    if (!lines)
        throw std::bad_alloc();
    std::memset(static_cast<void*>(lines), 0, lineCount * sizeof(Line));
    used = 0;
    for (std::size_t i = 0; i < oldLines.size(); ++i) {
        // The hashes stand in the expressions; those of the lines to come are fetched meanwhile.
        if (i + 2 < oldLines.size())
            for (ExprObject const* expression : oldLines[i + 2].expressions)
                __builtin_prefetch(expression);
        for (int place = 0; place < Line::size; ++place)
            if (oldLines[i].tags >> 8 * place & 0xFF)
                insert(oldLines[i].expressions[place]);
    }
    std::free(oldLines.data());
}

void ExprTable::remove(ExprObject const* expression)
{
    --used;
    for (Line* line = lineOf(expression->hashValue);; line = next(line)) {
        for (std::uint64_t places = line->placesOf(tagOf(expression->hashValue)); places != 0;
             places &= places - 1)
            if (line->expressions[firstOf(places)] == expression) {
                line->put(firstOf(places), 0, nullptr);
                return;
            }
        line->countPassing(-1);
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
    FunctionHash hash(parts.size());
    int depth = 0;
    std::uint8_t flags = 0;
    for (ExprObject const* part : parts) {
        hash.add(part->hashValue);
        depth = std::max(depth, int(part->depth));
        if (part->containsDynamic())
            flags = ExprFlag::ContainsDynamic;
    }
    if (depth >= MaxExpressionDepth) {
        std::ranges::for_each(parts, ReleaseExpr);
        return Symbol::Failed;
    }
    return function(kind, {hash.value(kind), std::uint16_t(depth + 1), flags}, parts);
}

ExprRef ExprTable::function(ExprKind kind, FunctionTraits const& traits,
                            std::span<ExprObject const* const> parts)
{
    const int argumentCount = int(parts.size()) - 1;
    const auto equals = [=](ExprObject const* other) {
        if (other->exprKind != kind || other->number != argumentCount)
            return false;
        ExprObject const* const* otherPart = AsFunction(other)->parts().data();
        for (ExprObject const* part : parts)
            if (part != *otherPart++)
                return false;
        return true;
    };
    if (ExprObject const* const known = find(traits.hash, equals)) {
        ExprRef shared = known;
        std::ranges::for_each(parts, ReleaseExpr);
        return shared;
    }
    void* const place = FEAllocN(FunctionExpr::sizeFor(argumentCount));
    std::ranges::copy(parts, FunctionExpr::partsAt(place));
    FunctionExpr const* const made = ::new (place) FunctionExpr(kind, traits, argumentCount);
    insert(made);
    return ExprRef::adopt(made);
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
