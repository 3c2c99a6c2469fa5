#include "Expressions/RewriteExpr.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/Objects/ExprClasses.h"

#include <algorithm>
#include <cmath>

std::vector<ExprRef> ArgumentsOf(ExprObject const* expression)
{
    if (expression->kind() == ExprKind::Function) {
        const auto arguments = AsFunction(expression)->arguments();
        return {arguments.begin(), arguments.end()};
    }
    std::vector<ExprRef> arguments;
    for (int i = 1; i <= expression->length(); ++i)
        arguments.push_back(OwnedPart(expression, i));
    return arguments;
}

namespace {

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

ExprRef ExprAppend(ExprRef expression, ExprRef argument)
{
    if (!expression || expression->isAtom())
        return expression;
    std::vector<ExprRef> arguments = ArgumentsOf(expression.get());
    arguments.push_back(std::move(argument));
    return MakeFunctionExpr(expression->head(), std::span(arguments));
}

void ExprAppendInPlace(ExprRef& variable, ExprRef argument)
{
    variable = ExprAppend(variable, std::move(argument));
}

ExprRef ExprDropLast(ExprRef expression)
{
    if (!expression || expression->length() == 0)
        return expression;
    std::vector<ExprRef> arguments = ArgumentsOf(expression.get());
    arguments.pop_back();
    return MakeFunctionExpr(expression->head(), std::span(arguments));
}

ExprRef ExprWithFirstAndLast(ExprRef expression, ExprRef first, ExprRef last)
{
    if (!expression || expression->isAtom())
        return expression;
    std::vector<ExprRef> arguments = ArgumentsOf(expression.get());
    arguments.insert(arguments.begin(), std::move(first));
    arguments.push_back(std::move(last));
    return MakeFunctionExpr(expression->head(), std::span(arguments));
}

ExprRef ExprReplacePart(ExprRef expression, int i, ExprRef part)
{
    if (!expression || i < 1 || i > expression->length())
        return expression;
    std::vector<ExprRef> arguments = ArgumentsOf(expression.get());
    arguments[std::size_t(i) - 1] = std::move(part);
    return MakeFunctionExpr(expression->head(), std::span(arguments));
}

ExprRef ExprRebuildRecursive(ExprRef expression, std::span<ExprObject const* const> oldParts,
                             std::span<ExprObject const* const> newParts)
{
    if (!expression)
        return expression;
    for (std::size_t i = 0; i < oldParts.size() && i < newParts.size(); ++i)
        if (expression == oldParts[i])
            return newParts[i];
    if (expression->isPackedArray() &&
        std::ranges::none_of(oldParts, [&](auto part) { return expression->contains(part); }))
        return expression;
    return ExprMapParts(expression.get(), [=](ExprObject const* part) {
        return ExprRebuildRecursive(part, oldParts, newParts);
    });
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

bool NumbersEqualWithin(ExprObject const* a, ExprObject const* b, double tolerance)
{
    if (!a || !b)
        return false;
    if (a == b)
        return true;
    if (a->isNumber() && b->isNumber())
        return std::abs(a->realValue() - b->realValue()) <= tolerance;
    if (a->isAtom() || b->isAtom() || a->length() != b->length() ||
        !NumbersEqualWithin(a->head(), b->head(), tolerance))
        return false;
    const std::vector<ExprRef> partsOfA = ArgumentsOf(a), partsOfB = ArgumentsOf(b);
    for (std::size_t i = 0; i < partsOfA.size(); ++i)
        if (!NumbersEqualWithin(partsOfA[i].get(), partsOfB[i].get(), tolerance))
            return false;
    return true;
}

bool IsFiniteReal(double value)
{
    return std::isfinite(value);
}
