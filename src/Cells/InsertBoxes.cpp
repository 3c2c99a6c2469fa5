#include "Cells/InsertBoxes.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxMakers.h"
#include "Boxes/Tokens/CommonTokens.h"
#include "Cells/CellContent.h"
#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Cells/CellStyles.h"
#include "Cells/EditCell.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Typeset/TypesetContent.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/NString.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/CellCommands.h"
#include "Notebook/Notebook.h"
#include "Notebook/NoteCommands.h"
#include "Options/CommandNumbers.h"
#include "Options/Styles/StyleRules.h"

#include <algorithm>
#include <array>
#include <vector>

namespace {

// A gap gets a new cell, a selected cell is taken with all that is in it.
bool selectSomeContent(Notebook& notebook)
{
    NoteSelection const& selection = notebook.selection;
    if (selection.type == NoteSelection::Content)
        return true;
    if (selection.isGap() || selection.type == NoteSelection::EmptyNotebook)
        return NoteNewCellAtSelection(notebook) && selection.type == NoteSelection::Content;
    if (selection.type != NoteSelection::Cell || selection.cellPart != NoteSelection::OnCell)
        return false;
    cellRecord& cell = *selection.theCell;
    const int length = CellScope(cell).shown().length();
    NoteSelectContent(notebook, cell, 0, length);
    return selection.type == NoteSelection::Content;
}

sCellStyle* styleOfNewInlineCell(cellRecord const& around)
{
    ExprObject const* const options[] = {
        GetCellStyleExpr(around.effectiveStyle, CellStyleCommand::DefaultNewInlineCellStyle)};
    return ReadCellStyleFromExprs(options, CellStyleWithoutValues(around.cellStyle));
}

}

bool TemplateSubstitute(Notebook& notebook, BoxSlot box, TemplateUse use)
{
    if (!box || !selectSomeContent(notebook)) {
        ReportError(TextResource::templateNoCellSelection);
        return false;
    }
    if (use.takesPrevious)
        NoteEditingCommand(notebook, NMenuCommand::SelectPreviousExpression);
    return EditCell(*notebook.selection.theCell, UndoType::Single,
                    [&](CellContent& content, ContentSelection& selection) {
                        return content.fillTemplate(selection, std::move(box), use.selectsAll);
                    });
}

bool MakeInlineCellAtSelection(Notebook& notebook)
{
    if (notebook.selection.type != NoteSelection::Content)
        return false;
    cellRecord& around = *notebook.selection.theCell;
    if (!around.isNative || !GetCellStyleBool(around.effectiveStyle, CellStyleCommand::AllowInlineCells)) {
        ReportError(around.isNative ? TextResource::inlineCellsNotAllowed
                                    : TextResource::noInlineCellInTextView);
        return false;
    }
    cellRecord* inside = nullptr;
    EditCell(around, UndoType::Single, [&](CellContent& content, ContentSelection& selection) {
        BoxSlot boxes = content.selectedBoxes(selection);
        CellHandle made = CellHandle::make(notebook, nullptr, CellType::Typeset);
        made->content =
            std::make_unique<TypesetContent>(*made, boxes ? std::move(boxes) : MakePlaceholderToken());
        made->cellStyle = styleOfNewInlineCell(around);
        inside = content.insertCell(selection, std::move(made));
        return inside != nullptr;
    });
    if (!inside)
        return false;
    LayoutCell(around);
    const int length = CellScope(*inside).shown().length();
    NoteSelectContent(notebook, *inside, 0, length);
    return true;
}

BoxSlot BoxRowFromExpression(ExprObject const* expression, sCellStyle* style)
{
    constexpr std::array kept = {"StyleForm", "StyleBox",       "ButtonBox", "CounterBox",
                                 "ValueBox",  "OptionValueBox", "Cell"};
    if (expression->isString())
        return CreateBoxFromCString(ExprToNoteString(expression).view(), style, true);
    if (!expression->isList())
        return nullptr;
    std::vector<BoxSlot> parts;
    for (int i = 1; i <= expression->length(); ++i) {
        ExprObject const* const part = expression->part(i);
        const bool isKept = std::ranges::any_of(kept, [=](char const* head) { return part->hasHead(head); });
        if (BoxSlot box = isKept ? BoxFromBoxExpr(part) : BoxRowFromExpression(part, style))
            parts.push_back(std::move(box));
    }
    return parts.size() == 1 ? std::move(parts.front()) : CreateBox(BoxTypeNumber::RowBox, parts);
}
