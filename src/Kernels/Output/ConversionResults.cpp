#include "Kernels/Output/ConversionResults.h"

#include "Boxes/BoxExpressions.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/EvaluationInput.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Files/ReadCell.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/String.h"
#include "Foundation/TextResourceNames.h"
#include "Kernels/KernelTask.h"
#include "Kernels/Output/InPlaceResults.h"
#include "Notebook/CellCommands.h"
#include "Notebook/CellGroups.h"
#include "Notebook/CellListEdit.h"
#include "Notebook/NotebookSelection.h"
#include "Options/StyleOptionNumbers.h"
#include "Synaptor/Handles.h"

#include <string_view>

namespace {

// A text is in the language of the cell's kernel.
ExprRef boxesOf(ExprObject const& text, CellStyle* language)
{
    return ExpressionFromBox(*CreateBoxFromText(String(text.text()).view(), language));
}

// Content of the form that was asked for; null for what is none.
ExprRef contentOf(ExprObject const* result, std::string_view form, Cell const& cell)
{
    if (result->isString())
        return form == "TextForm"
                   ? ExprRef(result)
                   : MakeFunctionExpr("BoxData", boxesOf(*result, cell.style()), MakeSymbolExpr(form));
    if (result->isAtom() || !result->head()->isSymbol())
        return nullptr;
    // The text in input form, if there is one, comes behind the shown one.
    if (result->isListOf(1))
        return MakeFunctionExpr("OutputFormData", result->part(1));
    if (result->isListOf(2))
        return MakeFunctionExpr("OutputFormData", result->part(2), result->part(1));
    const std::string_view head = result->head()->text();
    if (head == "BoxData" || head == "TextData")
        return result;
    return head.ends_with("Box") ? MakeFunctionExpr("BoxData", result, MakeSymbolExpr(form)) : ExprRef();
}

CellOwner convertedCell(Cell& cell, ExprRef const& content)
{
    const SYLinkHandle link(SYLoopbackOpen(ExprLinkEnvironment()));
    ResultAsIn(cell, content.get())->putToLink(link.get());
    CellOwner converted = ReadCellFromExpression(link.get(), cell.notebook());
    if (!converted)
        return nullptr;
    converted->styleName = cell.styleName;
    converted->setOwnStyle(MarkCellStyleOption(cell.ownStyle(), StyleOption::FormatType, false));
    converted->label = cell.label;
    converted->tags = cell.tags;
    converted->cellID = cell.cellID;
    return converted;
}

// What was selected stays selected, to be evaluated next, and a caret stays in the cell.
void replaceSelected(Cell& cell, CellOwner successor)
{
    Notebook& notebook = cell.notebook();
    const bool hasCaret =
        notebook.selection.content && &OutermostCell(*notebook.selection.anchorCell) == &cell;
    Cell& placed = CellListEdit(notebook).replace(cell, std::move(successor));
    if (hasCaret)
        SelectEndOfCell(placed);
}

}

void ConvertEvaluatedCell(KernelTask& task, ExprObject const* result)
{
    if (!task.place.cell || !task.labelsCell)
        return;
    Cell& cell = *task.place.cell;
    auto& [form, command, part] = std::get<KernelTask::Conversion>(task.kind);
    const bool isSelection = part.selection.isInside(cell) && !part.selection.range.isCaret();
    ExprRef content = contentOf(result, form, cell);
    // Many kernels know only their own language, which is what stands there.
    if (!content && form == "TextForm" && !isSelection)
        content = MakeStringExprFromUnicode(CellScope(cell).shown().asText(TextUse::Package));
    if (!content) {
        ReportError(TextResource::cellCannotDoThat);
        return;
    }
    const UndoScope whole(cell.notebook().changes(), command);
    if (cell.isInline() && !isSelection)
        part.selection = {.cells = {cell}, .range = {0, CellScope(cell).shown().length()}};
    if (isSelection || cell.isInline())
        return ReplaceEvaluatedSelection(task, content.get());
    if (CellOwner converted = convertedCell(cell, content))
        replaceSelected(cell, std::move(converted));
}
