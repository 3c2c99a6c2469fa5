// Expressions: the program's one form for structured values. An expression is an atom, an array, or a head
// with arguments. It never changes, and equal expressions are one object: compare them by address.
//
// ExprRef owns one reference. A plain ExprObject const* is borrowed: it is good while somebody holds the
// expression, or, for parts of arrays, until the autorelease pool is drained.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

class ExprRef;
class SYLink;
struct TextStream;
enum class Symbol : short; // Expressions/BuiltinSymbols.h

enum class ExprKind : std::uint8_t
{
    Symbol,
    String,
    MachineInteger,
    BigInteger,
    MachineReal,
    BigReal,
    Function,
    PackedArray,
    SparseArray
};

// The elements of packed arrays: doubles, 32-bit integers, bytes.
enum class PackedElement : std::uint8_t
{
    None = 0,
    Real = 1,
    Integer = 2,
    Byte = 3
};

// Which elements arrayShape accepts.
enum class ElementTest
{
    Any,
    Number,
    MachineInteger,
    MachineReal
};

// No expression is nested deeper: whoever would make one gets $Failed. So code may recurse over parts.
inline constexpr int MaxExpressionDepth = 4096;

class ExprObject
{
public:
    ExprObject(ExprObject const&) = delete;
    ExprObject& operator=(ExprObject const&) = delete;

    ExprKind kind() const { return exprKind; }

    // Parts count from 1; part 0 is the head, part 1 of an atom is the atom itself, and there is null where
    // nothing stands.
    int length() const;
    ExprObject const* head() const;
    ExprObject const* part(int i) const;
    ExprObject const* part(int i, int j) const;

    bool isAtom() const { return exprKind < ExprKind::Function; }
    // A head with arguments, which may be anything: f[x] and {x, 1}, but no array.
    bool isCall() const { return exprKind == ExprKind::Function; }
    bool isSymbol() const { return exprKind == ExprKind::Symbol; }
    bool isString() const { return exprKind == ExprKind::String; }
    bool isSymbolOrString() const { return exprKind <= ExprKind::String; }
    bool isMachineInteger() const { return exprKind == ExprKind::MachineInteger; }
    bool isMachineReal() const { return exprKind == ExprKind::MachineReal; }
    bool isNumber() const { return exprKind >= ExprKind::MachineInteger && exprKind <= ExprKind::BigReal; }
    // A number whose value is finite as a double.
    bool fitsMachineNumber() const;
    bool isList() const;
    bool isListOf(int count) const;
    // Rule or RuleDelayed with exactly two arguments.
    bool isRule() const;
    // A normal expression with this symbol as head; a negative count means any.
    bool isCallOf(Symbol head, int count = -1) const;
    bool isCallOf(ExprObject const* head, int count = -1) const;
    bool isCallOf(char const* headName, int count = -1) const;
    bool hasHead(char const* headName) const { return isCallOf(headName); }

    // Clamped to 32 bits, a real rounded toward zero; 0 for anything else.
    int integerValue() const;
    int partInteger(int i) const;
    int partInteger(int i, int j) const;
    // 0.0, and `known` false, for what is no number.
    double realValue(bool* known = nullptr) const;
    double partReal(int i, bool* known = nullptr) const;
    double partReal(int i, int j, bool* known = nullptr) const;
    double partReal(int i, int j, int k, bool* known = nullptr) const;

    // Link text of a symbol or string, valid while the expression lives; null for others.
    char const* text() const;
    char const* text(int i) const;
    char const* text(int i, int j) const;

    // The expression itself counts, and so do heads at any depth.
    bool contains(ExprObject const* expression) const;
    bool containsSymbolNamed(char const* name) const;
    bool containsDynamic() const;

    // Whether this is a full array of that rank whose elements all pass, and its dimensions.
    bool arrayShape(int rank, ElementTest test, int* dimensions = nullptr) const;
    // A list of exactly n numbers; n lists of m numbers each.
    bool isVector(int n) const;
    bool isMatrix(int n, int m) const;

    bool isPackedArray() const { return exprKind == ExprKind::PackedArray; }
    PackedElement packedElementType() const;
    void const* packedData() const;
    // The block by its type; empty for what is no packed array of that type.
    std::span<double const> packedReals() const;
    std::span<int const> packedIntegers() const;
    std::span<std::uint8_t const> packedBytes() const;

    bool isSparseArray() const { return exprKind == ExprKind::SparseArray; }
    // The dimensions of a packed or sparse array.
    std::span<int const> dimensions() const;
    int rank() const { return int(dimensions().size()); }
    ExprObject const* defaultValue() const;
    // The values of a sparse array's entries as a list, and their positions, `rank` numbers each from 1 on.
    ExprObject const* storedEntries() const;
    std::vector<int> storedPositions() const;

    // The bytes that the expression occupies, parts included, times the scale.
    double byteSize(double scale = 1) const;

    // Writes the expression onto the link; false when the link failed.
    bool putToLink(SYLink* link) const;
    void writeText(TextStream* stream) const;
    // A short text for debuggers and failed tests.
    std::string debugPrint() const;

    void retain() const { ++referenceCount; }
    void release() const
    {
        if (--referenceCount == 0)
            deleteShared();
    }

protected:
    ExprObject(ExprKind kind, std::uint8_t detail, std::uint16_t depth, std::uint32_t hash, int number)
        : exprKind(kind), detail(detail), depth(depth), hashValue(hash), number(number)
    {}
    ~ExprObject() = default;

private:
    // The last reference is gone: the expression leaves the table of shared expressions.
    void deleteShared() const;

protected:
    friend class ExprTable;

    mutable int referenceCount = 1;
    ExprKind const exprKind;
    mutable std::uint8_t detail;     // ExprFlags, a packed array's element type
    std::uint16_t const depth;       // levels of functions, 0 for an atom
    mutable std::uint32_t hashValue; // where the table keeps it; a function has that of its user
    int const number;                // a machine integer, a text's length, a count of arguments, a rank
};

inline void RetainExpr(ExprObject const* expression)
{
    if (expression)
        expression->retain();
}

inline void ReleaseExpr(ExprObject const* expression)
{
    if (expression)
        expression->release();
}

// Owns one reference to an expression, or nothing.
class ExprRef
{
public:
    ExprRef() = default;
    ExprRef(std::nullptr_t) {}
    // Takes a reference of its own to a borrowed expression.
    ExprRef(ExprObject const* expression) : object(expression) { RetainExpr(object); }
    ExprRef(Symbol symbol);
    ExprRef(ExprRef const& other) : object(other.object) { RetainExpr(object); }
    ExprRef(ExprRef&& other) noexcept : object(std::exchange(other.object, nullptr)) {}
    ExprRef& operator=(ExprRef other) noexcept
    {
        std::swap(object, other.object);
        return *this;
    }
    ~ExprRef() { ReleaseExpr(object); }

    // Takes over the caller's reference; detach leaves it to the caller.
    static ExprRef adopt(ExprObject const* expression)
    {
        ExprRef result;
        result.object = expression;
        return result;
    }
    [[nodiscard]] ExprObject const* detach() { return std::exchange(object, nullptr); }

    ExprObject const* get() const { return object; }
    ExprObject const* operator->() const { return object; }
    ExprObject const& operator*() const { return *object; }
    explicit operator bool() const { return object != nullptr; }

    friend bool operator==(ExprRef const& a, ExprRef const& b) { return a.object == b.object; }
    friend bool operator==(ExprRef const& a, ExprObject const* b) { return a.object == b; }

private:
    ExprObject const* object = nullptr;
};

// Hands the reference to the autorelease pool, which the application drains after its idle tasks, and gives
// the expression.
ExprObject const* ReleaseExprLater(ExprRef expression);
void ReleaseWaitingExprs();
