#include "Notebook/CellGroups.h"

#include "Cells/Layout/CellLayout.h"
#include "Notebook/GroupingWalk.h"
#include "Notebook/Notebook.h"
#include "Notebook/NotebookSelection.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <utility>

int CellGroupDepth(Cell const& cell)
{
    int depth = CellIsGroupHead(cell);
    for (Cell const* head = cell.parentCell; head; head = head->parentCell)
        ++depth;
    return depth;
}

Cell* CellNthParent(Cell& cell, int level)
{
    Cell* head = &cell;
    if (CellIsGroupHead(cell))
        --level;
    for (; head && level > 0; --level)
        head = head->parentCell;
    return level < 0 ? nullptr : head;
}

bool CellIsInGroupOf(Cell const& head, Cell const& cell)
{
    for (Cell const* at = &cell; at; at = at->parentCell)
        if (at == &head)
            return true;
    return false;
}

bool CellIsGroupHead(Cell const& cell)
{
    return cell.node().next && cell.node().next->parentCell == &cell;
}

// The members follow their head without a gap, so halving finds the last one.
Cell& LastCellOfGroup(Cell& head)
{
    if (!CellIsGroupHead(head))
        return head;
    CellList const& cells = head.notebook().cells;
    int inside = cells.indexOf(head), outside = cells.size();
    while (outside - inside > 1) {
        const int middle = inside + (outside - inside) / 2;
        (CellIsInGroupOf(head, *cells.at(middle)) ? inside : outside) = middle;
    }
    return *cells.at(inside);
}

Cell& OutermostCell(Cell& cell)
{
    Cell* at = &cell;
    while (at->isInline() && at->parentCell)
        at = at->parentCell;
    return *at;
}

namespace {

bool hides(Cell const& head, Cell const& cell)
{
    if (!head.group || !CellIsGroupHead(head))
        return false;
    GroupState const& group = *head.group;
    if (group.kind != GroupState::Partly)
        return group.kind == GroupState::Closed && &cell != &head;
    CellList const& cells = head.notebook().cells;
    const auto placeOf = [&](Cell const& member) { return cells.indexOf(member) - cells.indexOf(head) + 1; };
    const int last = placeOf(LastCellOfGroup(const_cast<Cell&>(head)));
    std::vector<int> const& shown = group.shownPlaces; // they rise
    // Places that the group does not have, as files may name them, show nothing: it counts as closed.
    const auto first = std::ranges::lower_bound(shown, 1);
    if (first == shown.end() || *first > last)
        return &cell != &head;
    return !std::ranges::binary_search(shown, placeOf(cell));
}

// The innermost head whose group hides the cell; null when it shows.
Cell* hidingHead(Cell& cell)
{
    for (Cell* head = &cell; head; head = head->parentCell)
        if (hides(*head, cell))
            return head;
    return nullptr;
}

void updateHidden(Cell& first, Cell& last)
{
    Cell *firstChanged = nullptr, *lastChanged = nullptr;
    for (Cell* cell = &first; cell; cell = cell == &last ? nullptr : cell->node().next) {
        const bool isHidden = hidingHead(*cell) != nullptr;
        if (cell->isHidden == isHidden)
            continue;
        cell->isHidden = isHidden;
        lastChanged = cell;
        if (!firstChanged)
            firstChanged = cell;
    }
    if (!firstChanged)
        return;
    first.notebook().cells.contributionsChanged(*firstChanged, *lastChanged);
    InvalidateCellLayout(*firstChanged); // the insets of neighbours depend on each other
    if (Cell* const next = lastChanged->node().next)
        InvalidateCellLayout(*next);
}

}

GroupState::Kind CellGroupState(Cell const& cell)
{
    return cell.group && CellIsGroupHead(cell) ? cell.group->kind : GroupState::Open;
}

void SetCellGroupState(Cell& head, GroupState state)
{
    head.group = std::make_unique<GroupState>(std::move(state));
    if (head.isLinked())
        updateHidden(head, LastCellOfGroup(head));
    InvalidateCellLayout(head);
}

void ShowGroupWithoutHead(Cell& head)
{
    std::unique_ptr<GroupState> state = std::exchange(head.group, nullptr);
    updateHidden(*head.node().next, LastCellOfGroup(head));
    head.group = std::move(state);
}

void SetCellGroupOpen(Cell& head, bool isOpen)
{
    GroupState state = head.group ? *head.group : GroupState();
    state.kind = isOpen ? GroupState::Open : GroupState::Closed;
    state.shownPlaces.clear();
    state.expression = nullptr;
    SetCellGroupState(head, std::move(state));
    head.notebook().markOptionsChanged();
}

bool OpenGroupsHidingCell(Cell& cell)
{
    bool isAnyOpened = false;
    Cell& outermost = OutermostCell(cell);
    while (Cell* const head = hidingHead(outermost)) {
        SetCellGroupOpen(*head, true);
        isAnyOpened = true;
    }
    return isAnyOpened;
}

bool IsGroupedByHand(Notebook& notebook)
{
    return GetCellStyleKeyword<CellGrouping>(notebook.style(), StyleOption::CellGrouping) ==
           CellGrouping::Manual;
}

static void groupsChanged(Notebook& notebook, Cell& first, Cell& last)
{
    updateHidden(first, last);
    NormalizeSelection(notebook); // groups that were selected may be none any more
    if (notebook.display)
        notebook.display->layoutChanged();
}

void ComputeAutomaticCellGroups(Notebook& notebook)
{
    if (notebook.cells.isEmpty())
        return;
    GroupCells(notebook, *notebook.cells.first(), nullptr);
    groupsChanged(notebook, *notebook.cells.first(), *notebook.cells.last());
}

void RegroupCells(Notebook& notebook, Cell& first, Cell const* behind, std::function<bool(Cell&)> const& open)
{
    const GroupedCells grouped = GroupCells(notebook, first, behind);
    const auto keepShown = [&](Cell& cell) {
        Cell* head = cell.isHidden ? nullptr : hidingHead(cell);
        while (head && open(*head))
            head = hidingHead(cell);
    };
    // The one before may head a group now, or none any more.
    Cell* const previous = first.node().previous;
    if (previous)
        keepShown(*previous);
    for (Cell* const cell : grouped.moved)
        keepShown(*cell);
    groupsChanged(notebook, previous ? *previous : first, *grouped.last);
}
