#include "Expressions/RewriteExpr.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/Objects/ExprClasses.h"
#include "Expressions/Objects/ExprTable.h"

#include <algorithm>
#include <cmath>
#include <cstring>

bool HasArguments(ExprObject const* expression)
{
    return expression && !expression->isAtom() && !expression->isSparseArray();
}

std::vector<ExprRef> ArgumentsOf(ExprObject const* expression)
{
    if (expression->isCall()) {
        const auto arguments = AsFunction(expression)->arguments();
        return {arguments.begin(), arguments.end()};
    }
    std::vector<ExprRef> arguments;
    for (int i = 1; expression->isPackedArray() && i <= expression->length(); ++i)
        arguments.push_back(OwnedPart(expression, i));
    return arguments;
}

namespace {

// The bytes of an element as they stand in the array; null when it does not fit there. `number` is room for
// one.
void const* blockOfElement(PackedArrayExpr const* array, ExprObject const* element, double& number)
{
    const auto rowDimensions = array->dimensions().subspan(1);
    if (!rowDimensions.empty())
        return element && element->packedElementType() == array->type() &&
                       std::ranges::equal(element->dimensions(), rowDimensions)
                   ? element->packedData()
                   : nullptr;
    if (element && element->isMachineReal() && array->type() == PackedElement::Real) {
        number = element->realValue();
        return &number;
    }
    if (element && element->isMachineInteger() && array->type() == PackedElement::Integer) {
        const int value = element->integerValue();
        return std::memcpy(&number, &value, sizeof value);
    }
    return nullptr;
}

// The array with one element put in the place of those from `first` to `last`, without making an expression
// for each. Null when the result is no such array.
ExprRef spliced(ExprRef const& expression, int first, int last, ExprRef const& element)
{
    if (!expression->isPackedArray())
        return nullptr;
    PackedArrayExpr const* const array = AsPacked(expression.get());
    double number;
    void const* const block = blockOfElement(array, element.get(), number);
    if (!block)
        return nullptr;
    std::vector<int> dimensions(array->dimensions().begin(), array->dimensions().end());
    const std::size_t rowBytes = array->byteCount() / std::size_t(dimensions[0]);
    const auto data = static_cast<char const*>(array->data());
    std::vector<char> bytes;
    bytes.reserve(array->byteCount() + rowBytes);
    bytes.insert(bytes.end(), data, data + std::size_t(first) * rowBytes);
    bytes.insert(bytes.end(), static_cast<char const*>(block), static_cast<char const*>(block) + rowBytes);
    bytes.insert(bytes.end(), data + std::size_t(last) * rowBytes, data + array->byteCount());
    dimensions[0] += 1 - (last - first);
    return ExprTable::packedArray(array->type(), dimensions, bytes.data());
}

ExprRef mapSparseArray(ExprObject const* array, ExprChange const& change)
{
    const ExprRef values = change(array->storedEntries());
    if (!values->isListOf(array->storedEntries()->length()))
        return array;
    return MakeSparseArrayExpr(array->dimensions(), change(array->defaultValue()), array->storedPositions(),
                               ArgumentsOf(values.get()));
}

}

ExprRef ExprMapParts(ExprObject const* expression, ExprChange const& change)
{
    if (expression->isAtom())
        return expression;
    if (expression->isSparseArray())
        return mapSparseArray(expression, change);
    ExprRef head = change(expression->head());
    bool isChanged = head != expression->head();
    std::vector<ExprRef> arguments = ArgumentsOf(expression);
    for (ExprRef& argument : arguments) {
        ExprRef changed = change(argument.get());
        isChanged = isChanged || changed != argument;
        argument = std::move(changed);
    }
    return isChanged ? MakeFunctionExpr(std::move(head), std::span(arguments)) : expression;
}

std::vector<ExprRef> ItemsOf(ExprObject const* expression)
{
    return expression->isList() ? ArgumentsOf(expression) : std::vector{ExprRef(expression)};
}

ExprRef ExprAppend(ExprRef expression, ExprRef argument)
{
    if (!HasArguments(expression.get()))
        return expression;
    if (ExprRef longer = spliced(expression, expression->length(), expression->length(), argument))
        return longer;
    std::vector<ExprRef> arguments = ArgumentsOf(expression.get());
    arguments.push_back(std::move(argument));
    return MakeFunctionExpr(expression->head(), std::span(arguments));
}

ExprRef ExprWithFirstAndLast(ExprRef expression, ExprRef first, ExprRef last)
{
    if (!HasArguments(expression.get()))
        return expression;
    std::vector<ExprRef> arguments = ArgumentsOf(expression.get());
    arguments.insert(arguments.begin(), std::move(first));
    arguments.push_back(std::move(last));
    return MakeFunctionExpr(expression->head(), std::span(arguments));
}

ExprRef ExprReplacePart(ExprRef expression, int i, ExprRef part)
{
    if (!HasArguments(expression.get()) || i < 1 || i > expression->length())
        return expression;
    if (ExprRef changed = spliced(expression, i - 1, i, part))
        return changed;
    std::vector<ExprRef> arguments = ArgumentsOf(expression.get());
    arguments[std::size_t(i) - 1] = std::move(part);
    return MakeFunctionExpr(expression->head(), std::span(arguments));
}

ExprRef ExprReplaceAll(ExprRef expression, std::span<ExprRef const> oldParts,
                       std::span<ExprRef const> newParts)
{
    if (!expression)
        return expression;
    for (std::size_t i = 0; i < oldParts.size() && i < newParts.size(); ++i)
        if (expression == oldParts[i])
            return newParts[i];
    if (expression->isPackedArray() &&
        std::ranges::none_of(oldParts, [&](ExprRef const& part) { return expression->contains(part.get()); }))
        return expression;
    return ExprMapParts(expression.get(),
                        [=](ExprObject const* part) { return ExprReplaceAll(part, oldParts, newParts); });
}

ExprRef SubstituteSlots(ExprRef body, std::span<ExprObject const* const> arguments)
{
    if (!body || body->isPackedArray() || body->isCallOf(Symbol::Function))
        return body;
    if (body->isCallOf(Symbol::Slot, 1) && body->part(1)->isMachineInteger()) {
        const int slot = body->part(1)->integerValue();
        return slot >= 1 && std::size_t(slot) <= arguments.size() ? ExprRef(arguments[std::size_t(slot) - 1])
                                                                  : body;
    }
    return ExprMapParts(body.get(), [=](ExprObject const* part) { return SubstituteSlots(part, arguments); });
}

namespace {

bool areEqualWithin(double a, double b, double tolerance)
{
    return a == b || std::abs(a - b) <= tolerance || (std::isnan(a) && std::isnan(b));
}

bool areElementsEqualWithin(PackedArrayExpr const* a, PackedArrayExpr const* b, double tolerance)
{
    for (std::size_t i = 0; i < a->elementCount(); ++i)
        if (!areEqualWithin(a->realAt(i), b->realAt(i), tolerance))
            return false;
    return true;
}

bool areSparseArraysEqualWithin(ExprObject const* a, ExprObject const* b, double tolerance)
{
    return a->isSparseArray() && b->isSparseArray() && std::ranges::equal(a->dimensions(), b->dimensions()) &&
           a->storedPositions() == b->storedPositions() &&
           NumbersEqualWithin(a->defaultValue(), b->defaultValue(), tolerance) &&
           NumbersEqualWithin(a->storedEntries(), b->storedEntries(), tolerance);
}

}

bool NumbersEqualWithin(ExprObject const* a, ExprObject const* b, double tolerance)
{
    if (!a || !b)
        return false;
    if (a == b)
        return true;
    if (a->isNumber() && b->isNumber())
        return areEqualWithin(a->realValue(), b->realValue(), tolerance);
    if (a->isSparseArray() || b->isSparseArray())
        return areSparseArraysEqualWithin(a, b, tolerance);
    if (a->isPackedArray() && b->isPackedArray())
        return std::ranges::equal(a->dimensions(), b->dimensions()) &&
               areElementsEqualWithin(AsPacked(a), AsPacked(b), tolerance);
    if (a->isAtom() || b->isAtom() || a->length() != b->length() ||
        !NumbersEqualWithin(a->head(), b->head(), tolerance))
        return false;
    const std::vector<ExprRef> partsOfA = ArgumentsOf(a), partsOfB = ArgumentsOf(b);
    for (std::size_t i = 0; i < partsOfA.size(); ++i)
        if (!NumbersEqualWithin(partsOfA[i].get(), partsOfB[i].get(), tolerance))
            return false;
    return true;
}
