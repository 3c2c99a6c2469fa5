// Cells that a selection comes to cover, and selections that come back.
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Notebook.h"
#include "Notebook/NoteSelection.h"

namespace {

// The members of a group, of which the head is the first, or of the notebook; a group among them is one.
struct Members
{
    cellRecord* first;
    cellRecord const* head = nullptr;
    cellRecord const* behind = nullptr;

    cellRecord* after(cellRecord& member) const
    {
        cellRecord* const next = (&member == head ? member : LastCellOfGroup(member)).node.next;
        return next == behind ? nullptr : next;
    }
    // From 1, or from the end; null when there are not so many.
    cellRecord* at(int place) const
    {
        if (place < 0)
            for (cellRecord* member = first; member; member = after(*member))
                ++place;
        else
            --place;
        cellRecord* member = place >= 0 ? first : nullptr;
        for (; member && place > 0; --place)
            member = after(*member);
        return member;
    }
};

cellRecord* cellAtPath(Notebook const& notebook, std::span<const int> path)
{
    Members members{notebook.cells.first()};
    cellRecord* cell = nullptr;
    for (const int place : path) {
        cell = members.first ? members.at(place) : nullptr;
        if (!cell)
            return nullptr;
        const bool isHead = cell == members.head;
        members = {cell, cell, (isHead ? *cell : LastCellOfGroup(*cell)).node.next};
    }
    return cell;
}

// The selection as marks of cells, to which others are added.
void keepAsMarks(Notebook& notebook)
{
    NoteSelection const& selection = notebook.selection;
    if (selection.type == NoteSelection::Content)
        NoteSelectGap(notebook, *selection.theCell, NoteSelection::OnCell);
    else if (!SelectionIsCellRange(notebook))
        NoteDeselect(notebook);
}

}

// A closed group counts whole.
static cellRecord& lastCellShownBy(cellRecord& cell)
{
    return CellGroupState(cell) == GroupState::Closed ? LastCellOfGroup(cell) : cell;
}

CellSpan CellGroupRangeAtLevel(cellRecord& cell, int level)
{
    cellRecord* const head = CellNthParent(cell, level);
    return head ? CellSpan{head, &LastCellOfGroup(*head)} : CellSpan();
}

CellSpan NoteSelectionSpan(CellPlace const& a, CellPlace const& b)
{
    CellList const& cells = a.cell->notebook().cells;
    const auto isGap = [](CellPlace const& place) { return place.part <= NoteSelection::BelowCell; };
    const bool isForward = cells.indexOf(*a.cell) <= cells.indexOf(*b.cell);
    CellPlace const &from = isForward ? a : b, &to = isForward ? b : a;
    if (from.cell == to.cell && isGap(from) && from.part == to.part)
        return {};
    CellSpan span{from.cell, to.cell};
    if (from.cell != to.cell) {
        span.last = &lastCellShownBy(*to.cell);
        if (from.part == NoteSelection::BelowCell)
            span.first = lastCellShownBy(*from.cell).node.next;
        if (to.part == NoteSelection::AboveCell)
            span.last = to.cell->node.previous;
        if (!span.first || cells.indexOf(*span.first) > cells.indexOf(*span.last))
            return {};
    }
    for (CellPlace const* const place : {&a, &b}) {
        const CellSpan group =
            place->level > 0 ? CellGroupRangeAtLevel(*place->cell, place->level) : CellSpan();
        if (!group.first)
            continue;
        if (cells.indexOf(*group.first) < cells.indexOf(*span.first))
            span.first = group.first;
        if (cells.indexOf(*group.last) > cells.indexOf(*span.last))
            span.last = group.last;
    }
    return span;
}

SavedSelection NoteSaveSelection(Notebook const& notebook)
{
    NoteSelection const& selection = notebook.selection;
    if (selection.content)
        return {{selection.theCell}, NoteSelection::NoPart, selection.content->range()};
    if (selection.type != NoteSelection::Range)
        return {{selection.theCell}, selection.cellPart, {}};
    SavedSelection saved;
    saved.part = NoteSelection::OnCell;
    for (cellRecord* const cell : SelectedCells(notebook))
        saved.cells.emplace_back(*cell);
    return saved;
}

void NoteRestoreSelection(Notebook& notebook, SavedSelection const& saved)
{
    std::vector<LiveRef<cellRecord>> cells = saved.cells;
    std::erase_if(cells, [&](LiveRef<cellRecord> const& cell) {
        return !cell || &cell->notebook() != &notebook || !OutermostCell(*cell).isLinked();
    });
    if (cells.empty())
        return;
    if (saved.part == NoteSelection::NoPart)
        NoteSelectContent(notebook, *cells.front(), saved.range.start, saved.range.end);
    else if (cells.size() == 1)
        NoteSelectGap(notebook, *cells.front(), saved.part);
    else
        NoteSelectCells(notebook, cells);
}

bool NoteSelectCellsByPath(Notebook& notebook, std::span<const int> path, PathSelection mode)
{
    if (path.empty())
        return false;
    cellRecord* const cell = cellAtPath(notebook, path);
    if (!cell) {
        ReportError(TextResource::badCellPath);
        return false;
    }
    const int level = CellGroupDepth(*cell) - int(path.size()) + 1;
    if (mode == PathSelection::Select) {
        NoteSelectBracket(notebook, *cell, level);
        return true;
    }
    keepAsMarks(notebook);
    CellSpan span{cell, cell};
    if (const CellSpan group = level > 0 ? CellGroupRangeAtLevel(*cell, level) : CellSpan(); group.first)
        span = group;
    if (cellRecord* const first = notebook.cells.nextSelected(); first && mode == PathSelection::Extend) {
        span.first = NoteSelectionSpan({span.first}, {first}).first;
        span.last = NoteSelectionSpan({span.last}, {notebook.cells.previousSelected()}).last;
    }
    NoteMarkCells(notebook, *span.first, *span.last);
    notebook.selection.type = NoteSelection::Range;
    notebook.selection.cellPart = NoteSelection::OnCell;
    notebook.selection.theCell = cell;
    NoteNormalizeSelection(notebook);
    return true;
}
