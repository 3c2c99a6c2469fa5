#include "Cells/InsertBoxes.h"

#include "Boxes/Tokens/CommonTokens.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/EditCell.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Typeset/TypesetContent.h"
#include "Editing/Actions/Templates.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/CellCommands.h"
#include "Notebook/Notebook.h"
#include "Notebook/NoteCommands.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/StyleRules.h"

bool SelectContentForTemplate(Notebook& notebook)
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

static sCellStyle* styleOfNewInlineCell(cellRecord const& around)
{
    ExprObject const* const options[] = {
        GetCellStyleExpr(around.style(), CellStyleCommand::DefaultNewInlineCellStyle)};
    return ReadCellStyleFromExprs(options, CellStyleWithoutValues(around.ownStyle()));
}

void SelectPlaceholderInText(Notebook& notebook)
{
    NoteSelection const& selection = notebook.selection;
    if (!selection.content || selection.theCell->type != CellType::Text)
        return;
    cellRecord& cell = *selection.theCell;
    const int end = selection.content->range().end;
    cellRecord* formula = nullptr;
    {
        const CellScope scope(cell);
        for (cellRecord* const inside : scope.shown().inlineCells())
            if (scope.shown().rangeOfInlineCell(*inside).end == end)
                formula = inside;
    }
    BoxDataBox const* const boxes = formula ? CellScope(*formula).shown().boxTree() : nullptr;
    const FoundBox place = boxes ? FindPlaceholder(*boxes, PlaceholderKind::Any) : FoundBox();
    if (!place)
        return;
    LayoutCell(cell);
    NoteSelectContent(notebook, *formula, place.left, place.right);
}

bool MakeInlineCellAtSelection(Notebook& notebook)
{
    if (notebook.selection.type != NoteSelection::Content)
        return false;
    cellRecord& around = *notebook.selection.theCell;
    if (!around.isNative || !around.isOn(CellStyleCommand::AllowInlineCells)) {
        ReportError(around.isNative ? TextResource::inlineCellsNotAllowed
                                    : TextResource::noInlineCellInTextView);
        return false;
    }
    cellRecord* inside = nullptr;
    EditCell(around, UndoType::Single, [&](CellContent& content, ContentSelection& selection) {
        BoxSlot boxes = content.asBoxes(&selection);
        CellHandle made = CellHandle::make(notebook, nullptr, CellType::Typeset);
        made->content =
            std::make_unique<TypesetContent>(*made, boxes ? std::move(boxes) : MakePlaceholderToken());
        made->setOwnStyle(styleOfNewInlineCell(around));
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
