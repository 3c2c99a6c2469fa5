#include "Notebook/NoteSelection.h"

#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellLayout.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Notebook.h"

#include <utility>

namespace {

void showAgain(cellRecord& cell)
{
    cell.notebook().invalidate(cell, CellBounds(cell));
}

void markCell(Notebook& notebook, cellRecord& cell, int level)
{
    if (cell.selectionLevel == level)
        return;
    cell.selectionLevel = std::int16_t(level);
    if (cell.isLinked())
        notebook.cells.contributionChanged(cell);
    showAgain(cell);
}

void changed(Notebook& notebook)
{
    if (notebook.display)
        notebook.display->selectionChanged();
}

NoteSelection& begin(Notebook& notebook, NoteSelection::Type type)
{
    NoteDeselect(notebook);
    notebook.selection.type = type;
    return notebook.selection;
}

}

void NoteDeselect(Notebook& notebook)
{
    while (cellRecord* const cell = notebook.cells.nextSelected())
        markCell(notebook, *cell, -1);
    const NoteSelection before = std::exchange(notebook.selection, {});
    if (before.theCell)
        showAgain(*before.theCell);
    changed(notebook);
}

void NoteSelectGap(Notebook& notebook, cellRecord& cell, NoteSelection::CellPart part, int level)
{
    NoteSelection& selection = begin(notebook, NoteSelection::Cell);
    selection.theCell = &cell;
    selection.cellPart = part;
    if (!selection.isGap())
        markCell(notebook, cell, level);
    showAgain(cell);
    changed(notebook);
}

void NoteSelectStart(Notebook& notebook)
{
    if (cellRecord* const first = notebook.cells.first())
        return NoteSelectGap(notebook, *first, NoteSelection::AboveCell);
    begin(notebook, NoteSelection::EmptyNotebook);
    changed(notebook);
}

void NoteSelectBracket(Notebook& notebook, cellRecord& cell, int level)
{
    cellRecord* const head = level > 0 ? CellNthParent(cell, level) : nullptr;
    if (!head)
        return NoteSelectGap(notebook, cell, NoteSelection::OnCell);
    NoteSelection& selection = begin(notebook, NoteSelection::Range);
    selection.theCell = head;
    selection.cellPart = NoteSelection::OnCell;
    const int depth = CellGroupDepth(*head);
    for (cellRecord* member = head; member && CellIsInGroupOf(*head, *member); member = member->node.next)
        markCell(notebook, *member, CellGroupDepth(*member) - depth + 1);
    changed(notebook);
}

void NoteSelectContent(Notebook& notebook, cellRecord& cell, int start, int end)
{
    LayoutCell(cell);
    const CellScope scope(cell);
    std::unique_ptr<ContentSelection> selection = scope.shown().makeSelection();
    if (selection)
        scope.shown().select(*selection, start, end);
    NoteSelectContent(notebook, cell, std::move(selection));
}

void NoteSelectContent(Notebook& notebook, cellRecord& cell, std::unique_ptr<ContentSelection> content)
{
    if (!content)
        return NoteSelectGap(notebook, cell, NoteSelection::OnCell);
    NoteSelection& selection = begin(notebook, NoteSelection::Content);
    selection.theCell = &cell;
    selection.content = std::move(content);
    showAgain(cell);
    changed(notebook);
}

void NoteSelectAllCells(Notebook& notebook)
{
    if (notebook.cells.isEmpty())
        return NoteSelectStart(notebook);
    NoteSelection& selection = begin(notebook, NoteSelection::Range);
    selection.theCell = notebook.cells.first();
    for (cellRecord& cell : notebook.cells)
        markCell(notebook, cell, CellGroupDepth(cell));
    changed(notebook);
}

cellRecord* FirstSelectedCell(Notebook const& notebook)
{
    NoteSelection const& selection = notebook.selection;
    if (selection.type == NoteSelection::Range)
        return notebook.cells.nextSelected();
    return selection.isGap() ? nullptr : selection.theCell;
}

cellRecord* LastSelectedCell(Notebook const& notebook)
{
    NoteSelection const& selection = notebook.selection;
    return selection.type == NoteSelection::Range ? notebook.cells.previousSelected() : selection.theCell;
}
