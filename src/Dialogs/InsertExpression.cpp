#include "Dialogs/InsertExpression.h"

#include "Expressions/MakeExpr.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Notebook/CellCommands.h"
#include "Notebook/Clipboard/Clipboard.h"
#include "Options/CommandNumbers.h"
#include "Platform/Commands.h"

bool InsertExpression(Notebook& notebook, ExprObject const* expression)
{
    Clipboard made;
    if (!made.setExpression(expression))
        return false;
    if (SelectionIsCellRange(notebook))
        NoteSelectGap(notebook, *LastSelectedCell(notebook), NoteSelection::BelowCell);
    const ExprRef placeholder = MakeStringExprFromUnicode(std::u16string_view(&PlaceholderCharacter, 1));
    char const* const placement = expression->contains(placeholder.get()) ? "Placeholder" : "After";
    CommandCall paste{
        {.command = NMenuCommand::PasteApply, .argument = MakeSymbolExpr(placement), .clipboard = &made},
        notebook.window(),
        notebook};
    return RunCommandHandler(paste);
}

bool InsertInTextOrFormula(Notebook& notebook, ExprRef const& box)
{
    if (SelectionIsCellRange(notebook))
        NoteSelectGap(notebook, *LastSelectedCell(notebook), NoteSelection::BelowCell);
    cellRecord const& cell =
        notebook.selection.content ? *notebook.selection.theCell : NoteMakeProspectiveCell(notebook);
    const ExprRef content = cell.type == CellType::Text ? MakeFunctionExpr("TextData", MakeListExpr(box))
                                                        : MakeFunctionExpr("BoxData", box);
    return InsertExpression(notebook, content.get());
}
