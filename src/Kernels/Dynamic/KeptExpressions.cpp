#include "Kernels/Dynamic/KeptExpressions.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/Everlasting.h"
#include "Foundation/NoLoopScope.h"
#include "Kernels/Dynamic/NumberedObjects.h"
#include "Notebook/Notebook.h"
#include "Options/CellStyle.h"
#include "Options/EvaluationContext.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"

#include <string_view>
#include <unordered_map>

namespace {

// By the numbers of their objects. What stands here is up to date, or on its way.
using KeptExpressions = std::unordered_map<int, ExprRef>;

KeptExpressions& keptExpressions()
{
    static Everlasting<KeptExpressions> only;
    return *only;
}

}

void KeepEvaluated(EvaluationContext const& place, ExprObject const* expression)
{
    NumberedObject const* const object = NumberedObjectAt(place.place());
    if (!object)
        return;
    ExprRef& kept = keptExpressions()[object->number];
    if (kept == ExprRef(expression))
        return;
    kept = expression;
    // Who only keeps a value does not wait for a kernel.
    const NoLoopScope walk;
    EvaluationContext context(place.place());
    const ExprRef dynamic =
        kept->hasHead("Dynamic") ? kept : MakeFunctionExpr("Dynamic", ExprRef(expression));
    EvaluateForOption(context, dynamic.get());
}

void KeepNotebookEvaluated(Notebook& notebook)
{
    ExprObject const* const value =
        GetCellStyleExpr(notebook.style(), StyleOption::NotebookDynamicExpression);
    const bool isNone =
        !value || value == BuiltinSymbol(Symbol::None) || value == BuiltinSymbol(Symbol::Null);
    if (isNone)
        return;
    KeepEvaluated(EvaluationContext(notebook), value);
}

// A notebook that nobody sees keeps it.
void KeepProgramEvaluated()
{
    ExprObject const* const value =
        GetCellStyleExpr(GetGlobalCellStyle(), StyleOption::FrontEndDynamicExpression);
    static Everlasting<LiveOwner<Notebook>> only;
    LiveOwner<Notebook>& place = *only;
    place = {};
    if (!value || value == BuiltinSymbol(Symbol::Null))
        return;
    place = LiveOwner<Notebook>::make();
    place->setOwnStyle(SetCellStyleExpr(place->ownStyle(), StyleOption::NotebookDynamicExpression, value));
    KeepNotebookEvaluated(*place);
}

void NoteKeptValueChanged(int object)
{
    keptExpressions().erase(object);
}
