// What boxes that were typed into a field stand for, and the other way round.
#pragma once

#include "Expressions/ExprObject.h"

class EvaluationContext;

enum class TypedValueKind
{
    Boxes,
    Expression,
    HeldExpression,
    String,
    Number
};

// By the expression that names the kind: Boxes, Expression, Hold[Expression], String or Number. False for any
// other.
[[nodiscard]] bool ReadTypedValueKind(ExprObject const* written, TypedValueKind& kind);

// Null when they are none of that kind, or nobody can tell. A kernel may be asked: never in a walk.
ExprRef ValueOfTypedBoxes(ExprRef const& boxes, TypedValueKind kind, EvaluationContext const& context);
// False for what can be no part of it.
bool MayBeTypedInto(TypedValueKind kind, std::u16string_view token);
// What fields for text take and show: nothing in it becomes a formula, wherever it goes.
ExprRef PlainCharactersOf(ExprObject const& string);

// What is to be evaluated for the boxes that show the value, which may be a variable.
ExprRef QuestionForTypedBoxes(ExprRef const& value, TypedValueKind kind);
