#include "Cells/InsertBoxes.h"

#include "Boxes/BoxDataBox.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/Layout/CellLayout.h"
#include "Editing/Actions/Templates.h"
#include "Notebook/CellCommands.h"
#include "Notebook/Notebook.h"
#include "Notebook/NoteCommands.h"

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
