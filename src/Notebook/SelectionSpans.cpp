// Cells that a selection comes to cover, and selections that come back.
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Notebook.h"
#include "Notebook/NotebookSelection.h"

namespace {

// The members of a group, of which the head is the first, or of the notebook; a group among them is one.
struct Members
{
    Cell* first;
    Cell const* head = nullptr;
    Cell const* behind = nullptr;

    Cell* after(Cell& member) const
    {
        Cell* const next = (&member == head ? member : LastCellOfGroup(member)).node().next;
        return next == behind ? nullptr : next;
    }
    // From 1, or from the end; null when there are not so many.
    Cell* at(int place) const
    {
        if (place < 0)
            for (Cell* member = first; member; member = after(*member))
                ++place;
        else
            --place;
        Cell* member = place >= 0 ? first : nullptr;
        for (; member && place > 0; --place)
            member = after(*member);
        return member;
    }
};

Cell* cellAtPath(Notebook const& notebook, std::span<const int> path)
{
    Members members{notebook.cells.first()};
    Cell* cell = nullptr;
    for (const int place : path) {
        cell = members.first ? members.at(place) : nullptr;
        if (!cell)
            return nullptr;
        const bool isHead = cell == members.head;
        members = {cell, cell, (isHead ? *cell : LastCellOfGroup(*cell)).node().next};
    }
    return cell;
}

// The selection as marks of cells, to which others are added.
void keepAsMarks(Notebook& notebook)
{
    NotebookSelection const& selection = notebook.selection;
    if (selection.type == NotebookSelection::Content)
        SelectGap(notebook, *selection.anchorCell, NotebookSelection::OnCell);
    else if (!SelectionIsCellRange(notebook))
        DeselectAll(notebook);
}

}

// A closed group counts whole.
static Cell& lastCellShownBy(Cell& cell)
{
    return CellGroupState(cell) == GroupState::Closed ? LastCellOfGroup(cell) : cell;
}

CellSpan CellGroupSpanAtLevel(Cell& cell, int level)
{
    Cell* const head = CellNthParent(cell, level);
    return head ? CellSpan{head, &LastCellOfGroup(*head)} : CellSpan();
}

CellSpan CellsBetween(CellPlace const& a, CellPlace const& b)
{
    CellList const& cells = a.cell->notebook().cells;
    const auto isGap = [](CellPlace const& place) { return place.part <= NotebookSelection::BelowCell; };
    const bool isForward = cells.indexOf(*a.cell) <= cells.indexOf(*b.cell);
    CellPlace const &from = isForward ? a : b, &to = isForward ? b : a;
    if (from.cell == to.cell && isGap(from) && from.part == to.part)
        return {};
    CellSpan span{from.cell, to.cell};
    if (from.cell != to.cell) {
        span.last = &lastCellShownBy(*to.cell);
        if (from.part == NotebookSelection::BelowCell)
            span.first = lastCellShownBy(*from.cell).node().next;
        if (to.part == NotebookSelection::AboveCell)
            span.last = to.cell->node().previous;
        if (!span.first || cells.indexOf(*span.first) > cells.indexOf(*span.last))
            return {};
    }
    for (CellPlace const* const place : {&a, &b}) {
        const CellSpan group =
            place->level > 0 ? CellGroupSpanAtLevel(*place->cell, place->level) : CellSpan();
        if (!group.first)
            continue;
        if (cells.indexOf(*group.first) < cells.indexOf(*span.first))
            span.first = group.first;
        if (cells.indexOf(*group.last) > cells.indexOf(*span.last))
            span.last = group.last;
    }
    return span;
}

RememberedSelection RememberSelection(Notebook const& notebook)
{
    NotebookSelection const& selection = notebook.selection;
    if (selection.content)
        return {{selection.anchorCell}, NotebookSelection::NoPart, selection.content->range()};
    if (selection.type != NotebookSelection::Range)
        return {{selection.anchorCell}, selection.cellPart, {}};
    RememberedSelection saved;
    saved.part = NotebookSelection::OnCell;
    for (Cell* const cell : SelectedCells(notebook))
        saved.cells.emplace_back(*cell);
    return saved;
}

void RestoreSelection(Notebook& notebook, RememberedSelection const& saved)
{
    std::vector<LiveRef<Cell>> cells = saved.cells;
    std::erase_if(cells, [&](LiveRef<Cell> const& cell) {
        return !cell || &cell->notebook() != &notebook || !OutermostCell(*cell).isLinked();
    });
    if (cells.empty())
        return;
    if (saved.part == NotebookSelection::NoPart)
        SelectContent(notebook, *cells.front(), saved.range.start, saved.range.end);
    else if (cells.size() == 1)
        SelectGap(notebook, *cells.front(), saved.part);
    else
        SelectCells(notebook, cells);
}

bool SelectCellsByPath(Notebook& notebook, std::span<const int> path, PathSelection mode)
{
    if (path.empty())
        return false;
    Cell* const cell = cellAtPath(notebook, path);
    if (!cell) {
        ReportError(TextResource::badCellPath);
        return false;
    }
    const int level = CellGroupDepth(*cell) - int(path.size()) + 1;
    if (mode == PathSelection::Select) {
        SelectBracket(notebook, *cell, level);
        return true;
    }
    keepAsMarks(notebook);
    CellSpan span{cell, cell};
    if (const CellSpan group = level > 0 ? CellGroupSpanAtLevel(*cell, level) : CellSpan(); group.first)
        span = group;
    if (Cell* const first = notebook.cells.nextSelected(); first && mode == PathSelection::Extend) {
        span.first = CellsBetween({span.first}, {first}).first;
        span.last = CellsBetween({span.last}, {notebook.cells.previousSelected()}).last;
    }
    MarkCells(notebook, *span.first, *span.last);
    notebook.selection.type = NotebookSelection::Range;
    notebook.selection.cellPart = NotebookSelection::OnCell;
    notebook.selection.anchorCell = cell;
    NormalizeSelection(notebook);
    return true;
}
