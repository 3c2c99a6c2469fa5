#include "Cells/InsertBoxes.h"

#include "Boxes/BoxDataBox.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/Layout/CellLayout.h"
#include "Editing/Actions/Templates.h"
#include "Notebook/CellCommands.h"
#include "Notebook/EditingCommands.h"
#include "Notebook/Notebook.h"

bool SelectContentForTemplate(Notebook& notebook)
{
    NotebookSelection const& selection = notebook.selection;
    if (selection.type == NotebookSelection::Content)
        return true;
    if (selection.isGap() || selection.type == NotebookSelection::EmptyNotebook)
        return NewCellAtSelection(notebook) && selection.type == NotebookSelection::Content;
    if (selection.type != NotebookSelection::AtCell || selection.cellPart != NotebookSelection::OnCell)
        return false;
    Cell& cell = *selection.anchorCell;
    const int length = CellScope(cell).shown().length();
    SelectContent(notebook, cell, 0, length);
    return selection.type == NotebookSelection::Content;
}

void SelectPlaceholderInText(Notebook& notebook)
{
    NotebookSelection const& selection = notebook.selection;
    if (!selection.content || selection.anchorCell->type != CellType::Text)
        return;
    Cell& cell = *selection.anchorCell;
    const int end = selection.content->range().end;
    Cell* formula = nullptr;
    {
        const CellScope scope(cell);
        for (Cell* const inside : scope.shown().inlineCells())
            if (scope.shown().rangeOfInlineCell(*inside).end == end)
                formula = inside;
    }
    BoxDataBox const* const boxes = formula ? CellScope(*formula).shown().boxTree() : nullptr;
    const FoundBox place = boxes ? FindPlaceholder(*boxes, PlaceholderKind::Any) : FoundBox();
    if (!place)
        return;
    LayoutCell(cell);
    SelectContent(notebook, *formula, place.left, place.right);
}
