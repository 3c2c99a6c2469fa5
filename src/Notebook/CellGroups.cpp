#include "Notebook/CellGroups.h"

#include "Cells/Layout/CellLayout.h"
#include "Notebook/GroupingWalk.h"
#include "Notebook/Notebook.h"
#include "Notebook/NoteSelection.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <utility>

int CellGroupDepth(cellRecord const& cell)
{
    int depth = CellIsGroupHead(cell);
    for (cellRecord const* head = cell.parentCell; head; head = head->parentCell)
        ++depth;
    return depth;
}

cellRecord* CellNthParent(cellRecord& cell, int level)
{
    cellRecord* head = &cell;
    if (CellIsGroupHead(cell))
        --level;
    for (; head && level > 0; --level)
        head = head->parentCell;
    return level < 0 ? nullptr : head;
}

bool CellIsInGroupOf(cellRecord const& head, cellRecord const& cell)
{
    for (cellRecord const* at = &cell; at; at = at->parentCell)
        if (at == &head)
            return true;
    return false;
}

bool CellIsGroupHead(cellRecord const& cell)
{
    return cell.node.next && cell.node.next->parentCell == &cell;
}

// The members follow their head without a gap, so halving finds the last one.
cellRecord& LastCellOfGroup(cellRecord& head)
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

cellRecord& OutermostCell(cellRecord& cell)
{
    cellRecord* at = &cell;
    while (at->isInline() && at->parentCell)
        at = at->parentCell;
    return *at;
}

namespace {

bool hides(cellRecord const& head, cellRecord const& cell)
{
    if (!head.group || !CellIsGroupHead(head))
        return false;
    GroupState const& group = *head.group;
    if (group.kind != GroupState::Partly)
        return group.kind == GroupState::Closed && &cell != &head;
    CellList const& cells = head.notebook().cells;
    const auto placeOf = [&](cellRecord const& member) {
        return cells.indexOf(member) - cells.indexOf(head) + 1;
    };
    const int last = placeOf(LastCellOfGroup(const_cast<cellRecord&>(head)));
    std::vector<int> const& shown = group.shownPlaces; // they rise
    // Places that the group does not have, as files may name them, show nothing: it counts as closed.
    const auto first = std::ranges::lower_bound(shown, 1);
    if (first == shown.end() || *first > last)
        return &cell != &head;
    return !std::ranges::binary_search(shown, placeOf(cell));
}

// The innermost head whose group hides the cell; null when it shows.
cellRecord* hidingHead(cellRecord& cell)
{
    for (cellRecord* head = &cell; head; head = head->parentCell)
        if (hides(*head, cell))
            return head;
    return nullptr;
}

void updateHidden(cellRecord& first, cellRecord& last)
{
    cellRecord *firstChanged = nullptr, *lastChanged = nullptr;
    for (cellRecord* cell = &first; cell; cell = cell == &last ? nullptr : cell->node.next) {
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
    if (cellRecord* const next = lastChanged->node.next)
        InvalidateCellLayout(*next);
}

}

GroupState::Kind CellGroupState(cellRecord const& cell)
{
    return cell.group && CellIsGroupHead(cell) ? cell.group->kind : GroupState::Open;
}

void SetCellGroupState(cellRecord& head, GroupState state)
{
    head.group = std::make_unique<GroupState>(std::move(state));
    if (head.isLinked())
        updateHidden(head, LastCellOfGroup(head));
    InvalidateCellLayout(head);
}

void ShowGroupWithoutHead(cellRecord& head)
{
    std::unique_ptr<GroupState> state = std::exchange(head.group, nullptr);
    updateHidden(*head.node.next, LastCellOfGroup(head));
    head.group = std::move(state);
}

void SetCellGroupOpen(cellRecord& head, bool isOpen)
{
    GroupState state = head.group ? *head.group : GroupState();
    state.kind = isOpen ? GroupState::Open : GroupState::Closed;
    state.shownPlaces.clear();
    state.expression = nullptr;
    SetCellGroupState(head, std::move(state));
    head.notebook().markOptionsChanged();
}

bool OpenGroupsHidingCell(cellRecord& cell)
{
    bool isAnyOpened = false;
    cellRecord& outermost = OutermostCell(cell);
    while (cellRecord* const head = hidingHead(outermost)) {
        SetCellGroupOpen(*head, true);
        isAnyOpened = true;
    }
    return isAnyOpened;
}

bool IsGroupedByHand(Notebook& notebook)
{
    constexpr int manual = 2;
    return GetCellStyleInt(notebook.style(), CellStyleCommand::CellGrouping) == manual;
}

static void groupsChanged(Notebook& notebook, cellRecord& first, cellRecord& last)
{
    updateHidden(first, last);
    NoteNormalizeSelection(notebook); // groups that were selected may be none any more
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

void RegroupCells(Notebook& notebook, cellRecord& first, cellRecord const* behind,
                  std::function<bool(cellRecord&)> const& open)
{
    const GroupedCells grouped = GroupCells(notebook, first, behind);
    const auto keepShown = [&](cellRecord& cell) {
        cellRecord* head = cell.isHidden ? nullptr : hidingHead(cell);
        while (head && open(*head))
            head = hidingHead(cell);
    };
    // The one before may head a group now, or none any more.
    cellRecord* const previous = first.node.previous;
    if (previous)
        keepShown(*previous);
    for (cellRecord* const cell : grouped.moved)
        keepShown(*cell);
    groupsChanged(notebook, previous ? *previous : first, *grouped.last);
}
