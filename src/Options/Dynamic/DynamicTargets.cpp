#include "Options/Dynamic/DynamicTargets.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/FrontEndServices.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/Everlasting.h"
#include "Options/Dynamic/DynamicState.h"
#include "Options/EvaluationContext.h"

namespace {

// Null where a phase has no function.
struct UpdateFunctions
{
    ExprRef start, drag, end;
    // Nothing follows the last drag, so it must not have missed the last value.
    bool isDragAlone = false;
};

bool isTemporary(ExprRef const& function)
{
    return function == ExprRef(Symbol::Temporary);
}

bool isNone(ExprRef const& function)
{
    return function == ExprRef(Symbol::None);
}

// {start, drag, end}, {drag, end}, or one function: for dragging where the control is continuous, else for
// the end.
UpdateFunctions functionsOf(ExprObject const* dynamic, bool isContinuous)
{
    ExprRef given(Symbol::Automatic);
    if (dynamic->length() >= 2 && !dynamic->part(2)->isRule())
        given = dynamic->part(2);
    UpdateFunctions functions;
    if (given->isListOf(2) || given->isListOf(3)) {
        const int count = given->length();
        if (count == 3)
            functions.start = given->part(1);
        functions.drag = given->part(count - 1);
        functions.end = given->part(count);
    } else if (isContinuous) {
        functions.drag = given;
        functions.isDragAlone = true;
    } else {
        functions.end = given;
    }
    if (isTemporary(functions.end) || (isTemporary(functions.drag) && !functions.end)) {
        functions.end = Symbol::Automatic;
        functions.isDragAlone = false;
    }
    return functions;
}

// Only one control is dragged at a time.
struct LastDrag
{
    ExprRef value;
};

}

bool HasUpdateFunctions(ExprObject const* expression)
{
    return expression->isCallOf(Symbol::Dynamic) && expression->length() > 1;
}

bool IsTemporaryDynamicValue(ExprObject const* expression)
{
    if (!HasUpdateFunctions(expression))
        return false;
    ExprObject const* const functions = expression->part(2);
    if (!functions->isListOf(2) && !functions->isListOf(3))
        return isTemporary(functions);
    return isTemporary(functions->part(functions->length() - 1)) &&
           !isNone(functions->part(functions->length()));
}

void ApplyDynamicUpdateFunction(EvaluationContext& context, ExprObject const* function,
                                ExprObject const* target, ExprObject const* value)
{
    if (isNone(function))
        return;
    EvaluationData data(&context);
    data.isAct = true;
    if (function != BuiltinSymbol(Symbol::Automatic)) {
        EvaluateOptionExpression(MakeFunctionExpr(function, value, target).get(), data);
        return;
    }
    if (!GetFrontEndServices().setModuleVariable(data, target, value))
        EvaluateOptionExpression(MakeFunctionExpr(Symbol::Set, target, value).get(), data);
}

bool SetThroughDynamic(EvaluationContext& context, ExprObject const* dynamic, ExprObject const* value,
                       bool isContinuous, ChangePhase phase)
{
    if (dynamic->length() < 1)
        return true;
    const UpdateFunctions functions = functionsOf(dynamic, isContinuous);
    static Everlasting<LastDrag> only;
    ExprRef& lastDragged = only->value;
    bool showsValue = true;
    const auto apply = [&](ExprRef const& function, bool hasHadValue = false) {
        if (!function || isTemporary(function))
            return;
        showsValue = showsValue && function == ExprRef(Symbol::Automatic);
        if (!hasHadValue)
            ApplyDynamicUpdateFunction(context, function.get(), dynamic->part(1), value);
    };
    const auto drag = [&] {
        lastDragged = value;
        apply(functions.drag);
    };
    switch (phase) {
    case ChangePhase::Start:
        SetControlDraggingFlag(true);
        apply(functions.start);
        drag();
        break;
    case ChangePhase::Drag:
        drag();
        break;
    case ChangePhase::End:
        if (functions.isDragAlone)
            apply(functions.drag, lastDragged.get() == value);
        apply(functions.end);
        lastDragged = {};
        SetControlDraggingFlag(false);
        break;
    case ChangePhase::AllAtOnce:
        apply(functions.start);
        apply(functions.drag);
        apply(functions.end);
        break;
    }
    return showsValue;
}
