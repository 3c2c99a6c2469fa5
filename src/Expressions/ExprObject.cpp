#include "Expressions/ExprObject.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/NumberExpr.h"
#include "Expressions/Objects/ExprClasses.h"
#include "Foundation/Assertions.h"
#include "Synaptor/NumberText.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <cstring>
#include <ranges>

namespace {

int clampedToInt(double value)
{
    if (std::isnan(value))
        return 0;
    return int(std::clamp(value, double(INT_MIN), double(INT_MAX)));
}

double valueOfDigits(ExprObject const* number)
{
    NumberSyntax syntax;
    return ParseNumberSyntax(AsText(number)->view(), syntax) ? NearestDouble(syntax) : 0;
}

std::span<ExprObject const* const> argumentsOf(ExprObject const* expression)
{
    if (!expression->isCall())
        return {};
    return AsFunction(expression)->arguments();
}

// Row i of an array, counted from 0: a number, or an array of one dimension less.
ExprRef rowOfPacked(PackedArrayExpr const* array, std::size_t i)
{
    const auto rowDimensions = array->dimensions().subspan(1);
    const std::size_t rowElements = array->elementCount() / std::size_t(array->dimensions()[0]);
    const auto row = [&]<class T>(T const* data) -> ExprRef {
        if (!rowDimensions.empty())
            return MakePackedArrayExpr(rowDimensions, std::span(data + i * rowElements, rowElements));
        if constexpr (std::is_same_v<T, double>)
            return MakeRealExpr(data[i]);
        else
            return MakeIntegerExpr(data[i]);
    };
    switch (array->type()) {
    case PackedElement::Real:
        return row(static_cast<double const*>(array->data()));
    case PackedElement::Integer:
        return row(static_cast<int const*>(array->data()));
    default:
        return row(static_cast<std::uint8_t const*>(array->data()));
    }
}

// Row i of a sparse array, counted from 1: the entry there, or the array of the entries whose first position
// it is.
ExprRef rowOfSparse(ExprObject const* array, int i)
{
    const auto dimensions = array->dimensions();
    const std::size_t rank = dimensions.size();
    const auto positions = AsFunction(array)->arguments()[SparsePart::Positions]->packedIntegers();
    // They are in lexicographic order.
    const auto entries = std::views::iota(std::size_t(0), positions.size() / rank);
    const auto row =
        std::ranges::equal_range(entries, i, {}, [=](std::size_t entry) { return positions[entry * rank]; });
    std::vector<int> rowPositions;
    std::vector<ExprRef> rowValues;
    for (const std::size_t entry : row) {
        const auto position = positions.subspan(entry * rank + 1, rank - 1);
        rowPositions.insert(rowPositions.end(), position.begin(), position.end());
        rowValues.push_back(OwnedPart(array->storedEntries(), int(entry) + 1));
    }
    if (rank == 1)
        return rowValues.empty() ? ExprRef(array->defaultValue()) : rowValues.front();
    return MakeSparseArrayExpr(dimensions.subspan(1), array->defaultValue(), rowPositions, rowValues);
}

template <class T>
std::span<T const> elementsOf(ExprObject const* expression, PackedElement type)
{
    if (expression->packedElementType() != type)
        return {};
    PackedArrayExpr const* const array = AsPacked(expression);
    return {static_cast<T const*>(array->data()), array->elementCount()};
}

// Whether the number, or the array as a row at some level, or List itself stands in the array.
bool packedContains(PackedArrayExpr const* array, ExprObject const* wanted)
{
    const auto dimensions = array->dimensions();
    if (wanted->isMachineInteger())
        return std::ranges::count(array->packedIntegers(), wanted->integerValue()) > 0 ||
               std::ranges::count(array->packedBytes(), wanted->integerValue()) > 0;
    const double real = wanted->isMachineReal() ? wanted->realValue() : 0;
    void const* block = &real;
    std::size_t size = sizeof real;
    if (wanted->isPackedArray()) {
        const auto own = wanted->dimensions();
        if (own.size() >= dimensions.size() || !std::ranges::equal(own, dimensions.last(own.size())))
            return false;
        block = wanted->packedData();
        size = AsPacked(wanted)->byteCount();
    } else if (!wanted->isMachineReal()) {
        return wanted == BuiltinSymbol(Symbol::List);
    }
    if (array->type() != (wanted->isPackedArray() ? wanted->packedElementType() : PackedElement::Real))
        return false;
    const auto data = static_cast<char const*>(array->data());
    for (std::size_t at = 0; at < array->byteCount(); at += size)
        if (std::memcmp(data + at, block, size) == 0)
            return true;
    return false;
}

bool passes(ExprObject const* element, ElementTest test)
{
    switch (test) {
    case ElementTest::Number:
        return element->isNumber();
    case ElementTest::MachineInteger:
        return element->isMachineInteger();
    case ElementTest::MachineReal:
        return element->isMachineReal();
    default:
        return true;
    }
}

bool passes(PackedElement type, ElementTest test)
{
    if (test == ElementTest::MachineReal)
        return type == PackedElement::Real;
    return test != ElementTest::MachineInteger || type != PackedElement::Real;
}

// Fills the dimensions from the first element down and holds the others to them.
bool hasShape(ExprObject const* expression, int rank, ElementTest test, int* dimensions, bool isFirst)
{
    if (rank == 0)
        return passes(expression, test);
    const int length = expression->length();
    if (!expression->isList() || (!isFirst && length != dimensions[0]))
        return false;
    dimensions[0] = length;
    if (expression->isPackedArray()) {
        const auto own = expression->dimensions();
        if (int(own.size()) < rank || (int(own.size()) > rank && test != ElementTest::Any))
            return false;
        for (int i = 1; i < rank; ++i) {
            if (!isFirst && own[std::size_t(i)] != dimensions[i])
                return false;
            dimensions[i] = own[std::size_t(i)];
        }
        return int(own.size()) > rank || passes(expression->packedElementType(), test);
    }
    bool isFirstPart = isFirst;
    for (ExprObject const* part : argumentsOf(expression)) {
        if (!hasShape(part, rank - 1, test, dimensions + 1, isFirstPart))
            return false;
        isFirstPart = false;
    }
    // Nothing tells the dimensions below an empty list.
    if (length == 0 && isFirst)
        std::fill_n(dimensions + 1, rank - 1, 0);
    return true;
}

}

ExprRef OwnedPart(ExprObject const* expression, int i)
{
    const bool isElement = i >= 1 && i <= expression->length();
    if (isElement && expression->isPackedArray())
        return rowOfPacked(AsPacked(expression), std::size_t(i) - 1);
    if (isElement && expression->isSparseArray())
        return rowOfSparse(expression, i);
    return expression->part(i);
}

int ExprObject::length() const
{
    switch (exprKind) {
    case ExprKind::Function:
        return number;
    case ExprKind::PackedArray:
    case ExprKind::SparseArray:
        return dimensions()[0];
    default:
        return 0;
    }
}

ExprObject const* ExprObject::head() const
{
    switch (exprKind) {
    case ExprKind::Symbol:
        return BuiltinSymbol(Symbol::Symbol);
    case ExprKind::String:
        return BuiltinSymbol(Symbol::String);
    case ExprKind::MachineInteger:
    case ExprKind::BigInteger:
        return BuiltinSymbol(Symbol::Integer);
    case ExprKind::MachineReal:
    case ExprKind::BigReal:
        return BuiltinSymbol(Symbol::Real);
    case ExprKind::PackedArray:
        return BuiltinSymbol(Symbol::List);
    default:
        return AsFunction(this)->parts()[0];
    }
}

ExprObject const* ExprObject::part(int i) const
{
    if (i == 0)
        return head();
    if (isAtom())
        return i == 1 ? this : nullptr;
    if (i < 0 || i > length())
        return nullptr;
    if (exprKind == ExprKind::Function)
        return AsFunction(this)->parts()[std::size_t(i)];
    return ReleaseExprLater(OwnedPart(this, i));
}

ExprObject const* ExprObject::part(int i, int j) const
{
    ExprObject const* const outer = part(i);
    return outer ? outer->part(j) : nullptr;
}

bool ExprObject::fitsMachineNumber() const
{
    return isNumber() && std::isfinite(realValue());
}

bool ExprObject::isList() const
{
    return isPackedArray() || (exprKind == ExprKind::Function && head() == BuiltinSymbol(Symbol::List));
}

bool ExprObject::isListOf(int count) const
{
    return isList() && length() == count;
}

bool ExprObject::isRule() const
{
    return isCallOf(Symbol::Rule, 2) || isCallOf(Symbol::RuleDelayed, 2);
}

bool ExprObject::isCallOf(Symbol head, int count) const
{
    return isCallOf(BuiltinSymbol(head), count);
}

bool ExprObject::isCallOf(ExprObject const* wanted, int count) const
{
    return !isAtom() && head() == wanted && (count < 0 || length() == count);
}

bool ExprObject::isCallOf(char const* headName, int count) const
{
    if (isAtom() || (count >= 0 && length() != count))
        return false;
    char const* const name = head()->isSymbol() ? head()->text() : nullptr;
    return name && std::strcmp(name, headName) == 0;
}

int ExprObject::integerValue() const
{
    switch (exprKind) {
    case ExprKind::MachineInteger:
        return number;
    case ExprKind::MachineReal:
    case ExprKind::BigInteger:
    case ExprKind::BigReal:
        return clampedToInt(realValue());
    default:
        return 0;
    }
}

int ExprObject::partInteger(int i) const
{
    return clampedToInt(partReal(i));
}

int ExprObject::partInteger(int i, int j) const
{
    return clampedToInt(partReal(i, j));
}

double ExprObject::realValue(bool* known) const
{
    if (known)
        *known = isNumber();
    switch (exprKind) {
    case ExprKind::MachineInteger:
        return number;
    case ExprKind::MachineReal:
        return static_cast<MachineRealExpr const*>(this)->value();
    case ExprKind::BigInteger:
    case ExprKind::BigReal:
        return valueOfDigits(this);
    default:
        return 0;
    }
}

double ExprObject::partReal(int i, bool* known) const
{
    if (isPackedArray() && rank() == 1 && i >= 1 && i <= length()) {
        if (known)
            *known = true;
        return AsPacked(this)->realAt(std::size_t(i) - 1);
    }
    if (known)
        *known = false;
    // A row of a packed array is no number, so it need not be made.
    ExprObject const* const element = isPackedArray() && i != 0 ? nullptr : part(i);
    return element ? element->realValue(known) : 0;
}

double ExprObject::partReal(int i, int j, bool* known) const
{
    if (isPackedArray() && rank() == 2 && i >= 1 && i <= length()) {
        const int columns = dimensions()[1];
        if (known)
            *known = j >= 1 && j <= columns;
        return j >= 1 && j <= columns ? AsPacked(this)->realAt(std::size_t(i - 1) * columns + j - 1) : 0;
    }
    if (known)
        *known = false;
    ExprObject const* const row = part(i);
    return row ? row->partReal(j, known) : 0;
}

double ExprObject::partReal(int i, int j, int k, bool* known) const
{
    if (known)
        *known = false;
    ExprObject const* const plane = part(i);
    return plane ? plane->partReal(j, k, known) : 0;
}

char const* ExprObject::text() const
{
    return isSymbolOrString() ? AsText(this)->text() : nullptr;
}

char const* ExprObject::text(int i) const
{
    ExprObject const* const element = isPackedArray() ? nullptr : part(i);
    return element ? element->text() : nullptr;
}

char const* ExprObject::text(int i, int j) const
{
    ExprObject const* const element = isPackedArray() ? nullptr : part(i);
    return element ? element->text(j) : nullptr;
}

bool ExprObject::contains(ExprObject const* expression) const
{
    if (expression == this)
        return true;
    if (exprKind == ExprKind::Function || exprKind == ExprKind::SparseArray)
        return std::ranges::any_of(AsFunction(this)->parts(),
                                   [=](ExprObject const* part) { return part->contains(expression); });
    return isPackedArray() && expression && packedContains(AsPacked(this), expression);
}

bool ExprObject::containsSymbolNamed(char const* name) const
{
    return contains(MakeSymbolExpr(name).get());
}

bool ExprObject::containsDynamic() const
{
    return ExprAccess::of(this).hasFlag(ExprFlag::ContainsDynamic);
}

bool ExprObject::arrayShape(int rank, ElementTest test, int* dimensions) const
{
    if (rank < 1)
        return false;
    std::vector<int> shape(static_cast<std::size_t>(rank));
    if (isSparseArray()) {
        if (this->rank() != rank || !passes(defaultValue(), test) ||
            !storedEntries()->arrayShape(1, test, shape.data()))
            return false;
        std::ranges::copy(this->dimensions(), shape.begin());
    } else if (!hasShape(this, rank, test, shape.data(), true)) {
        return false;
    }
    if (dimensions)
        std::ranges::copy(shape, dimensions);
    return true;
}

bool ExprObject::isVector(int n) const
{
    int length = 0;
    return arrayShape(1, ElementTest::Number, &length) && length == n;
}

bool ExprObject::isMatrix(int n, int m) const
{
    int shape[2];
    return arrayShape(2, ElementTest::Number, shape) && shape[0] == n && shape[1] == m;
}

PackedElement ExprObject::packedElementType() const
{
    return isPackedArray() ? PackedElement(detail) : PackedElement::None;
}

void const* ExprObject::packedData() const
{
    return isPackedArray() ? AsPacked(this)->data() : nullptr;
}

std::span<double const> ExprObject::packedReals() const
{
    return elementsOf<double>(this, PackedElement::Real);
}

std::span<int const> ExprObject::packedIntegers() const
{
    return elementsOf<int>(this, PackedElement::Integer);
}

std::span<std::uint8_t const> ExprObject::packedBytes() const
{
    return elementsOf<std::uint8_t>(this, PackedElement::Byte);
}

std::span<int const> ExprObject::dimensions() const
{
    if (isPackedArray())
        return AsPacked(this)->dimensions();
    return isSparseArray() ? AsFunction(this)->arguments()[SparsePart::Dimensions]->packedIntegers()
                           : std::span<int const>();
}

ExprObject const* ExprObject::defaultValue() const
{
    return isSparseArray() ? AsFunction(this)->arguments()[SparsePart::Default] : nullptr;
}

ExprObject const* ExprObject::storedEntries() const
{
    return isSparseArray() ? AsFunction(this)->arguments()[SparsePart::Values] : nullptr;
}

std::vector<int> ExprObject::storedPositions() const
{
    if (!isSparseArray())
        return {};
    const auto positions = AsFunction(this)->arguments()[SparsePart::Positions]->packedIntegers();
    return {positions.begin(), positions.end()};
}

double ExprObject::byteSize(double scale) const
{
    double size = double(SizeOfExprObject(this));
    if (exprKind == ExprKind::Function || exprKind == ExprKind::SparseArray)
        for (ExprObject const* part : AsFunction(this)->parts())
            size += part->byteSize();
    return size * scale;
}

std::string ExprObject::debugPrint() const
{
    switch (exprKind) {
    case ExprKind::Symbol:
    case ExprKind::BigInteger:
    case ExprKind::BigReal:
        return AsText(this)->text();
    case ExprKind::String:
        return '"' + std::string(AsText(this)->text()) + '"';
    case ExprKind::MachineInteger:
    case ExprKind::MachineReal: {
        char buffer[LongestMachineNumber];
        return std::string(WriteNumber(this, buffer));
    }
    default:
        break;
    }
    std::string text = head()->debugPrint() + '[';
    if (isSparseArray()) {
        for (ExprObject const* part : AsFunction(this)->arguments())
            text += (text.back() == '[' ? "" : ", ") + part->debugPrint();
        return text + ']';
    }
    for (int i = 1; i <= length(); ++i)
        text += (i > 1 ? ", " : "") + part(i)->debugPrint();
    return text + ']';
}
