#include "Dialogs/ExpressionField.h"
#include "Dialogs/InsertDialogs.h"
#include "Dialogs/InsertExpression.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/NotebookDialog.h"

#include <algorithm>

namespace {

namespace Item = InsertExpressionItem;

bool hasHeadOf(ExprObject const& expression, std::initializer_list<char const*> heads)
{
    return std::ranges::any_of(heads, [&](char const* head) { return expression.hasHead(head); });
}

// Other calls and numbers are what boxes show.
bool isBox(ExprObject const& expression)
{
    char const* const head = expression.isAtom() ? nullptr : expression.head()->text();
    return expression.isString() || (head && std::string_view(head).ends_with("Box"));
}

bool insert(Notebook& notebook, ExprRef const& expression, std::u16string_view written)
{
    if (hasHeadOf(*expression, {"CounterBox", "DynamicBox", "ValueBox", "OptionValueBox", "ButtonBox"}))
        return InsertInTextOrFormula(notebook, expression);
    const bool isContent =
        expression->isList() || hasHeadOf(*expression, {"Notebook", "Cell", "BoxData", "TextData"});
    if (!isContent && !isBox(*expression))
        return InsertTypedFormula(notebook, written);
    return InsertExpression(notebook,
                            (isContent ? expression : MakeFunctionExpr("BoxData", expression)).get());
}

class ExpressionDialog final : public NotebookDialog
{
public:
    explicit ExpressionDialog(Notebook& notebook) : NotebookDialog(DialogID::InsertExpression, notebook) {}

private:
    bool fillItems(bool) override
    {
        item(Item::Expression).setText({});
        setFocus(&item(Item::Expression));
        return true;
    }

    bool keep(Notebook& changed) override
    {
        const ExprRef expression = ReadExpression(*this, Item::Expression, TextResource::syntaxErrorInCell);
        return expression && insert(changed, expression, item(Item::Expression).text().view());
    }
};

}

bool OpenExpressionDialog(Notebook& notebook)
{
    return OpenNotebookDialog<ExpressionDialog>(notebook);
}
