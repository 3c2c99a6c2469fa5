#include "Expressions/MakeExpr.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/Objects/ExprTable.h"
#include "Synaptor/LinkText.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numeric>

namespace {

// The element type and shape that all elements of a list must share to be packed.
bool canPack(std::span<ExprObject const* const> elements)
{
    if (elements.empty())
        return false;
    ExprObject const* const first = elements[0];
    if (first->isMachineReal() || first->isMachineInteger())
        return std::ranges::all_of(elements, [&](auto element) { return element->kind() == first->kind(); });
    return first->isPackedArray() && std::ranges::all_of(elements, [&](auto element) {
               return element->packedElementType() == first->packedElementType() &&
                      std::ranges::equal(element->dimensions(), first->dimensions());
           });
}

ExprRef pack(std::span<ExprObject const* const> elements)
{
    ExprObject const* const first = elements[0];
    if (first->isMachineReal()) {
        std::vector<double> values(elements.size());
        std::ranges::transform(elements, values.begin(), [](auto element) { return element->realValue(); });
        return MakeListExpr(std::span<double const>(values));
    }
    if (first->isMachineInteger()) {
        std::vector<int> values(elements.size());
        std::ranges::transform(elements, values.begin(),
                               [](auto element) { return element->integerValue(); });
        return MakeListExpr(std::span<int const>(values));
    }
    if (first->rank() >= MaxExpressionDepth)
        return Symbol::Failed;
    std::vector<int> dimensions = {int(elements.size())};
    dimensions.insert(dimensions.end(), first->dimensions().begin(), first->dimensions().end());
    const std::size_t rowBytes = AsPacked(first)->byteCount();
    std::vector<char> data(rowBytes * elements.size());
    char* row = data.data();
    for (ExprObject const* element : elements) {
        std::memcpy(row, element->packedData(), rowBytes);
        row += rowBytes;
    }
    return ExprTable::packedArray(first->packedElementType(), dimensions, data.data());
}

// SparseArray[Automatic, dimensions, default, {position -> value, …}] as the array it stands for; null when
// it is not well formed.
ExprRef sparseArrayOf(std::span<ExprObject const* const> arguments)
{
    if (arguments.size() != 4 || arguments[0] != BuiltinSymbol(Symbol::Automatic) ||
        arguments[1]->packedIntegers().empty() || arguments[1]->rank() != 1 || !arguments[3]->isList())
        return nullptr;
    const std::size_t rank = arguments[1]->packedIntegers().size();
    std::vector<int> positions;
    std::vector<ExprRef> values;
    if (arguments[3]->isPackedArray())
        return nullptr;
    for (ExprObject const* rule : AsFunction(arguments[3])->arguments()) {
        if (!rule->isCallOf(Symbol::Rule, 2))
            return nullptr;
        const auto position = rule->part(1)->packedIntegers();
        if (rule->part(1)->rank() != 1 || position.size() != rank)
            return nullptr;
        positions.insert(positions.end(), position.begin(), position.end());
        values.push_back(rule->part(2));
    }
    return MakeSparseArrayExpr(arguments[1]->packedIntegers(), arguments[2], positions, values);
}

// Nothing at all stands as Null.
ExprObject const* ownedPart(ExprRef part)
{
    return part ? part.detach() : ExprRef(Symbol::Null).detach();
}

template <class T>
ExprRef makePacked(PackedElement type, std::span<int const> dimensions, std::span<T const> values)
{
    std::size_t count = 1;
    for (const int dimension : dimensions) {
        if (dimension < 1 || count > values.size())
            return nullptr;
        count *= std::size_t(dimension);
    }
    if (dimensions.empty() || count != values.size())
        return nullptr;
    return ExprTable::packedArray(type, dimensions, values.data());
}

template <class T>
ExprRef makePackedList(std::span<T const> values)
{
    if (values.empty())
        return MakeListExpr();
    const int length = int(values.size());
    return MakePackedArrayExpr(std::span(&length, 1), values);
}

}

ExprRef MakeNormalExpr(std::span<ExprObject const* const> parts)
{
    const auto arguments = parts.subspan(1);
    const auto replacedBy = [&](ExprRef normalForm) {
        std::ranges::for_each(parts, ReleaseExpr);
        return normalForm;
    };
    if (parts[0] == BuiltinSymbol(Symbol::List) && canPack(arguments))
        return replacedBy(pack(arguments));
    if (parts[0] == BuiltinSymbol(Symbol::SparseArray))
        if (ExprRef array = sparseArrayOf(arguments))
            return replacedBy(std::move(array));
    return ExprTable::function(ExprKind::Function, parts);
}

ExprRef::ExprRef(Symbol symbol) : ExprRef(BuiltinSymbol(symbol))
{}

namespace {

// A character may be escaped in several ways; equal texts must be one object.
ExprRef makeText(ExprKind kind, std::string_view linkText)
{
    const bool isPlain = linkText.find('\\') == linkText.npos;
    return isPlain ? ExprTable::text(kind, linkText) : ExprTable::text(kind, CanonicalLinkText(linkText));
}

}

ExprRef MakeSymbolExpr(std::string_view name)
{
    return makeText(ExprKind::Symbol, name);
}

ExprRef MakeStringExpr(std::string_view linkText)
{
    return makeText(ExprKind::String, linkText);
}

ExprRef MakeIntegerExpr(int value)
{
    return ExprTable::integer(value);
}

ExprRef MakeRealExpr(double value)
{
    return ExprTable::real(value);
}

ExprRef MakeCoordinateExpr(double value, bool asInteger)
{
    const double nearest = std::floor(value + 0.5);
    if (!asInteger || !(std::abs(nearest) <= INT32_MAX))
        return MakeRealExpr(value);
    return MakeIntegerExpr(int(nearest));
}

ExprRef MakeFunctionExpr(ExprRef head, std::span<ExprRef const> arguments)
{
    std::vector<ExprObject const*> parts;
    parts.reserve(arguments.size() + 1);
    parts.push_back(ownedPart(std::move(head)));
    for (ExprRef const& argument : arguments)
        parts.push_back(ownedPart(argument));
    return MakeNormalExpr(parts);
}

ExprRef MakeListExpr(std::span<ExprRef const> elements)
{
    return MakeFunctionExpr(Symbol::List, elements);
}

ExprRef MakeListExpr(std::span<double const> values)
{
    return makePackedList(values);
}

ExprRef MakeListExpr(std::span<int const> values)
{
    return makePackedList(values);
}

ExprRef MakeListExpr(std::initializer_list<double> values)
{
    return MakeListExpr(std::span(values.begin(), values.size()));
}

ExprRef MakeListExpr(std::initializer_list<int> values)
{
    return MakeListExpr(std::span(values.begin(), values.size()));
}

ExprRef MakePackedArrayExpr(std::span<int const> dimensions, std::span<double const> values)
{
    return makePacked(PackedElement::Real, dimensions, values);
}

ExprRef MakePackedArrayExpr(std::span<int const> dimensions, std::span<int const> values)
{
    return makePacked(PackedElement::Integer, dimensions, values);
}

ExprRef MakePackedArrayExpr(std::span<int const> dimensions, std::span<std::uint8_t const> values)
{
    return makePacked(PackedElement::Byte, dimensions, values);
}

// The entries go in lexicographic order of their positions, so that equal arrays are one object.
ExprRef MakeSparseArrayExpr(std::span<int const> dimensions, ExprRef defaultValue,
                            std::span<int const> positions, std::span<ExprRef const> values)
{
    const std::size_t rank = dimensions.size();
    const bool hasSize = rank > 0 && std::ranges::all_of(dimensions, [](int size) { return size >= 0; });
    if (!hasSize || positions.size() != rank * values.size())
        return nullptr;
    for (std::size_t i = 0; i < positions.size(); ++i)
        if (positions[i] < 1 || positions[i] > dimensions[i % rank])
            return nullptr;

    const auto positionOf = [&](std::size_t entry) { return positions.subspan(entry * rank, rank); };
    std::vector<std::size_t> order(values.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::sort(order, [&](std::size_t a, std::size_t b) {
        return std::ranges::lexicographical_compare(positionOf(a), positionOf(b));
    });
    const auto repeated = std::ranges::adjacent_find(order, [&](std::size_t a, std::size_t b) {
        return std::ranges::equal(positionOf(a), positionOf(b));
    });
    if (repeated != order.end())
        return nullptr;

    std::vector<int> sortedPositions;
    std::vector<ExprRef> sortedValues;
    for (const std::size_t entry : order) {
        sortedPositions.insert(sortedPositions.end(), positionOf(entry).begin(), positionOf(entry).end());
        sortedValues.push_back(values[entry]);
    }
    ExprObject const* const parts[] = {ExprRef(Symbol::SparseArray).detach(),
                                       MakeListExpr(dimensions).detach(), ownedPart(std::move(defaultValue)),
                                       MakeListExpr(std::span<int const>(sortedPositions)).detach(),
                                       MakeListExpr(std::span(sortedValues)).detach()};
    return ExprTable::function(ExprKind::SparseArray, parts);
}

ExprRef MakeRuleExpr(ExprRef left, ExprRef right)
{
    return MakeFunctionExpr(Symbol::Rule, std::move(left), std::move(right));
}

ExprRef MakeRGBColorExpr(double red, double green, double blue)
{
    return MakeFunctionExpr(Symbol::RGBColor, MakeRealExpr(red), MakeRealExpr(green), MakeRealExpr(blue));
}

ExprRef ToFunctionExpr(ExprRef f)
{
    return f && f->isCallOf(Symbol::Function) ? f : MakeFunctionExpr(Symbol::Function, std::move(f));
}

ExprRef MakeApplication(ExprRef f, ExprRef x)
{
    if (!f || !f->isCallOf(Symbol::Function))
        f = MakeFunctionExpr(Symbol::Function, MakeFunctionExpr(std::move(f), SharedExprs().slotOne));
    return MakeFunctionExpr(std::move(f), std::move(x));
}
