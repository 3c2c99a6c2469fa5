#include "Dialogs/InsertExpression.h"

#include "Boxes/BoxExpressions.h"
#include "Editing/EditingActions.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Notebook/CellCommands.h"
#include "Notebook/Clipboard/Clipboard.h"
#include "Notebook/Clipboard/ClipboardCommands.h"
#include "Options/CommandNumbers.h"
#include "Platform/Commands.h"

ExprRef SelectedContent(Notebook& notebook)
{
    Clipboard selected;
    if (!notebook.selection.content || notebook.selection.content->range().isCaret() ||
        !CopySelection(notebook, selected))
        return nullptr;
    const ExprRef content = ParseStringToExpr(selected.expression());
    return content->hasHead("BoxData") && content->length() > 0 ? ExprRef(content->part(1)) : content;
}

bool InsertExpression(Notebook& notebook, ExprObject const* expression)
{
    Clipboard made;
    if (!made.setExpression(expression))
        return false;
    SelectGapBehindCells(notebook);
    const ExprRef placeholder = MakeStringExprFromUnicode(std::u16string_view(&PlaceholderCharacter, 1));
    char const* const placement = expression->contains(placeholder.get()) ? "Placeholder" : "After";
    CommandCall paste{
        {.command = CommandOrOption::PasteApply, .argument = MakeSymbolExpr(placement), .clipboard = &made},
        notebook.window(),
        notebook};
    return RunCommandHandler(paste);
}

static bool goesIntoText(Notebook& notebook)
{
    SelectGapBehindCells(notebook);
    Cell const& cell =
        notebook.selection.content ? *notebook.selection.anchorCell : MakeProspectiveCell(notebook);
    return cell.type == CellType::Text;
}

bool InsertInTextOrFormula(Notebook& notebook, ExprRef const& box)
{
    return InsertInTextOrFormula(notebook, std::span(&box, 1));
}

bool InsertInTextOrFormula(Notebook& notebook, std::span<ExprRef const> boxes)
{
    const ExprRef row = boxes.size() == 1 ? boxes.front() : MakeFunctionExpr("RowBox", MakeListExpr(boxes));
    const ExprRef content = goesIntoText(notebook) ? MakeFunctionExpr("TextData", MakeListExpr(boxes))
                                                   : MakeFunctionExpr("BoxData", row);
    return InsertExpression(notebook, content.get());
}

bool InsertTypedFormula(Notebook& notebook, std::u16string_view text)
{
    const ExprRef formula = MakeFunctionExpr("BoxData", ExpressionFromBox(*TypedBoxes(text)));
    return goesIntoText(notebook) ? InsertInTextOrFormula(notebook, MakeFunctionExpr("Cell", formula))
                                  : InsertExpression(notebook, formula.get());
}
