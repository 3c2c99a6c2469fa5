#include "Notebook/NotebookValues.h"

#include "Boxes/CellServices.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/Text/UTF8.h"
#include "Notebook/Notebook.h"
#include "Notebook/PageHistory.h"
#include "Notebook/View/WindowTitle.h"
#include "Options/EvaluationContext.h"
#include "Options/FrontEndValues.h"

#include <string_view>

namespace {

// Of CurrentValue[{name, what}], with or without an object in front.
ExprObject const* whatIsAsked(ExprObject const& request)
{
    ExprObject const* const item = request.isAtom() ? nullptr : request.part(request.length());
    return item && item->isList() ? item->part(2) : nullptr;
}

Notebook* notebookOf(EvaluationData& data)
{
    Notebook* const notebook = data.context ? data.context->notebook() : nullptr;
    if (notebook)
        RegisterDependency(data, &notebook->optionTrigger);
    return notebook;
}

ExprRef historyList(ExprObject const* request, EvaluationData& data)
{
    Notebook* const notebook = notebookOf(data);
    if (!notebook)
        return Symbol::Failed;
    ExprObject const* const asked = whatIsAsked(*request);
    const std::string_view direction = asked && asked->text() ? asked->text() : "";
    if (direction == "Forward")
        return notebook->history().forwardList(false);
    return direction == "Back" ? notebook->history().backList(false) : notebook->history().menuList(false);
}

ExprRef currentPage(ExprObject const*, EvaluationData& data)
{
    Notebook* const notebook = notebookOf(data);
    return notebook ? notebook->history().currentLink() : ExprRef(Symbol::Failed);
}

ExprRef setCurrentPage(ExprObject const*, ExprObject const* link, EvaluationData& data)
{
    Notebook* const notebook = notebookOf(data);
    if (!notebook)
        return nullptr;
    notebook->history().setLink(link);
    return link;
}

// The name stands for files by itself, too: FileName[{"folder"}, "waves.nb"].
ExprRef fileName(ExprObject const* request, EvaluationData& data)
{
    if (request->isSymbol() || request->hasHead("FileName"))
        return nullptr;
    Notebook const* const notebook = notebookOf(data);
    return notebook ? MakeStringExprFromUnicode(FromUTF8(NameOfNotebook(*notebook)))
                    : ExprRef(Symbol::Failed);
}

ExprRef counterValue(ExprObject const* request, EvaluationData& data)
{
    ExprObject const* const counter = whatIsAsked(*request);
    const ExprRef value =
        counter && data.context ? GetCellServices().counterValue(*data.context, counter) : nullptr;
    return value ? value : ExprRef(Symbol::Failed);
}

}

void RegisterNotebookValues()
{
    RegisterFrontEndValue("CounterValue", counterValue);
    RegisterFrontEndValue("FileName", fileName);
    RegisterFrontEndValue("FEPrivate`HistoryList", historyList);
    RegisterFrontEndValue("FEPrivate`CurrentZorbinURI", currentPage, setCurrentPage);
}
