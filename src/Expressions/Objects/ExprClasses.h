// How each kind of expression is laid out. Only the code that makes and takes apart expressions sees this;
// all others ask ExprObject.
#pragma once

#include "Expressions/ExprObject.h"

#include <cstddef>
#include <memory>

// The two lowest bits are a packed array's element type.
struct ExprFlag
{
    static constexpr std::uint8_t ContainsDynamic = 4; // that symbol, and every function around it
    static constexpr std::uint8_t PlainText = 8;       // a text of printable ASCII without quotes and escapes
    static constexpr std::uint8_t HasUsersInTable = 16; // a function that could not keep all of them itself
    static constexpr std::uint8_t InternedText = 32;    // others have that text too, and it stays
};

// The fields of any expression, for the code beside the classes.
class ExprAccess : public ExprObject
{
public:
    static ExprAccess const& of(ExprObject const* expression)
    {
        return *static_cast<ExprAccess const*>(expression);
    }
    int levels() const { return depth; }
    bool hasFlag(std::uint8_t flag) const { return (detail & flag) != 0; }

protected:
    using ExprObject::ExprObject;
};

// A symbol, a string or a big number. The text of symbols, and of strings that are names which the program
// knows already, is the interned one: they can be compared with names by address. Any other text stands
// behind the object and goes with it.
class TextExpr : public ExprAccess
{
public:
    static constexpr std::size_t longestKnown = 255;
    static std::size_t sizeFor(std::size_t length, bool isInterned)
    {
        return sizeof(TextExpr) + (isInterned ? 0 : length + 1);
    }

    // A null `interned` means the copy behind the object.
    TextExpr(ExprKind kind, std::uint32_t hash, std::string_view text, char const* interned);

    char const* text() const { return characters; }
    std::string_view view() const { return {characters, std::size_t(unsigned(number))}; }
    bool isPlain() const { return hasFlag(ExprFlag::PlainText); }
    std::size_t size() const { return sizeFor(view().size(), hasFlag(ExprFlag::InternedText)); }

private:
    char const* characters;
};

class MachineIntegerExpr : public ExprAccess
{
public:
    MachineIntegerExpr(std::uint32_t hash, int value)
        : ExprAccess(ExprKind::MachineInteger, 0, 0, hash, value)
    {}
    int value() const { return number; }
};

class MachineRealExpr : public ExprAccess
{
public:
    MachineRealExpr(std::uint32_t hash, double real)
        : ExprAccess(ExprKind::MachineReal, 0, 0, hash, 0), real(real)
    {}
    double value() const { return real; }

private:
    double const real;
};

// The head, then the arguments, each with a reference of its own. A sparse array has this form too: its
// arguments are the dimensions, the default value, the positions as one packed list, and the list of values.
class FunctionExpr : public ExprAccess
{
public:
    static std::size_t sizeFor(int count)
    {
        return sizeof(FunctionExpr) + (std::size_t(count) + 1) * sizeof(ExprObject const*);
    }

    // Where the parts stand, each with a reference, before and after the object is made in front of them.
    static ExprObject const** partsAt(void* place)
    {
        return reinterpret_cast<ExprObject const**>(static_cast<FunctionExpr*>(place) + 1);
    }
    FunctionExpr(ExprKind kind, std::uint8_t flags, int levels, int argumentCount)
        : ExprAccess(kind, flags, std::uint16_t(levels), 0, argumentCount)
    {}

    int count() const { return number; }
    std::span<ExprObject const* const> parts() const
    {
        return {partsAt(const_cast<FunctionExpr*>(this)), std::size_t(number) + 1};
    }
    std::span<ExprObject const* const> arguments() const { return parts().subspan(1); }
    std::size_t size() const { return sizeFor(number); }

private:
    friend class ExprTable;

    // A function whose deepest part this one is; see ExprTable. Its hash stands in `hashValue`.
    mutable FunctionExpr const* user = nullptr;
};

// The places of a sparse array's parts.
struct SparsePart
{
    static constexpr int Dimensions = 0, Default = 1, Positions = 2, Values = 3, Count = 4;
};

// The dimensions, then the elements in row order, at a multiple of 8 bytes. Of a large array only a handle of
// its elements stands there, which links share.
class PackedArrayExpr : public ExprAccess
{
public:
    using SharedElements = std::shared_ptr<char>;

    static int elementSize(PackedElement type);
    static std::size_t dataOffset(int rank);
    // The object's own block.
    static std::size_t sizeFor(int rank, std::size_t byteCount)
    {
        return dataOffset(rank) + (isLarge(byteCount) ? sizeof(SharedElements) : byteCount);
    }

    PackedArrayExpr(std::uint32_t hash, PackedElement type, std::span<int const> dimensions, void const* data,
                    std::size_t byteCount);
    ~PackedArrayExpr()
    {
        if (isLarge(byteCount()))
            std::destroy_at(sharedElements());
    }

    PackedElement type() const { return PackedElement(detail); }
    std::span<int const> dimensions() const
    {
        return {reinterpret_cast<int const*>(this + 1), std::size_t(number)};
    }
    std::size_t elementCount() const;
    std::size_t byteCount() const { return elementCount() * std::size_t(elementSize(type())); }
    void const* data() const { return elements; }
    // Null for a small array.
    SharedElements shared() const { return isLarge(byteCount()) ? *sharedElements() : nullptr; }
    double realAt(std::size_t index) const;
    std::size_t size() const { return dataOffset(number) + byteCount(); }
    std::size_t blockSize() const { return sizeFor(number, byteCount()); }

private:
    static bool isLarge(std::size_t byteCount) { return byteCount >= 64 * 1024; }
    char* place() const
    {
        return const_cast<char*>(reinterpret_cast<char const*>(this)) + dataOffset(number);
    }
    SharedElements* sharedElements() const { return reinterpret_cast<SharedElements*>(place()); }

    char const* elements;
};

inline TextExpr const* AsText(ExprObject const* expression)
{
    return static_cast<TextExpr const*>(expression);
}
inline FunctionExpr const* AsFunction(ExprObject const* expression)
{
    return static_cast<FunctionExpr const*>(expression);
}
inline PackedArrayExpr const* AsPacked(ExprObject const* expression)
{
    return static_cast<PackedArrayExpr const*>(expression);
}

// Without its parts.
std::size_t SizeOfExprObject(ExprObject const* expression);

// A part with a reference for the caller: elements of arrays then need no pool.
ExprRef OwnedPart(ExprObject const* expression, int i);
