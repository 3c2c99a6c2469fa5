#include "Notebook/CellGroups.h"

#include "Cells/CellStyles.h"
#include "Cells/Layout/CellLayout.h"
#include "Notebook/Notebook.h"

#include <algorithm>
#include <vector>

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

cellRecord& LastCellOfGroup(cellRecord& head)
{
    cellRecord* last = &head;
    while (last->node.next && CellIsInGroupOf(head, *last->node.next))
        last = last->node.next;
    return *last;
}

namespace {

bool hides(cellRecord const& head, int place)
{
    if (!head.group)
        return false;
    GroupState const& group = *head.group;
    if (group.kind == GroupState::Partly)
        return std::ranges::find(group.shownPlaces, place) == group.shownPlaces.end();
    return group.kind == GroupState::Closed && place > 1;
}

// The heads that are open while the cells are walked, the innermost last.
class GroupWalk
{
public:
    cellRecord* place(cellRecord& cell)
    {
        const GroupingValue rule = GetCellStyleGrouping(cell.cellStyle, CellStyleCommand::CellGroupingRules);
        switch (GroupingKind(rule.kind)) {
        case GroupingKind::Title:
        case GroupingKind::Section:
            while (!heads.empty() &&
                   (heads.back().kind > GroupingKind::Section || heads.back().number >= rule.number))
                heads.pop_back();
            return open(cell, rule);
        case GroupingKind::Input:
            closeInput();
            return open(cell, rule);
        case GroupingKind::Output:
        case GroupingKind::Graphics:
            if (!heads.empty() && heads.back().kind > GroupingKind::Section)
                return innermost();
            return open(cell, rule);
        case GroupingKind::Together:
            if (!heads.empty() && heads.back().kind == GroupingKind::Together &&
                heads.back().cell->styleName == cell.styleName)
                return innermost();
            closeInput();
            return open(cell, rule);
        case GroupingKind::TogetherNested:
            if (!heads.empty() && heads.back().kind == GroupingKind::TogetherNested) {
                if (heads.back().cell->styleName == cell.styleName)
                    return innermost();
                heads.pop_back();
            }
            return open(cell, rule);
        case GroupingKind::Normal:
            break;
        }
        closeInput();
        return innermost();
    }

private:
    enum class GroupingKind
    {
        Normal = 1,
        Title,
        Section,
        Input,
        Output,
        Graphics,
        Together,
        TogetherNested
    };
    struct Head
    {
        cellRecord* cell;
        GroupingKind kind;
        double number;
    };

    cellRecord* innermost() const { return heads.empty() ? nullptr : heads.back().cell; }
    cellRecord* open(cellRecord& cell, GroupingValue const& rule)
    {
        cellRecord* const parent = innermost();
        heads.push_back({&cell, GroupingKind(rule.kind), rule.number});
        return parent;
    }
    void closeInput()
    {
        while (!heads.empty() && heads.back().kind > GroupingKind::Section)
            heads.pop_back();
    }

    std::vector<Head> heads;
};

void setHidden(Notebook& notebook, cellRecord& cell, bool isHidden)
{
    if (cell.isHidden == isHidden)
        return;
    cell.isHidden = isHidden;
    notebook.cells.contributionChanged(cell);
}

}

bool CellIsShown(cellRecord const& cell)
{
    return !cell.isHidden;
}

// A cell is hidden when a head hides it or is hidden itself, but for a head that its own group keeps.
static void updateHidden(Notebook& notebook)
{
    struct Group
    {
        cellRecord* head;
        int firstIndex;
    };
    std::vector<Group> open;
    int index = 0;
    for (cellRecord& cell : notebook.cells) {
        while (!open.empty() && !CellIsInGroupOf(*open.back().head, cell))
            open.pop_back();
        const bool isHidden = std::ranges::any_of(
            open, [&](Group const& group) { return hides(*group.head, index - group.firstIndex + 1); });
        setHidden(notebook, cell, isHidden);
        if (CellIsGroupHead(cell))
            open.push_back({&cell, index});
        ++index;
    }
}

void ComputeAutomaticCellGroups(Notebook& notebook)
{
    GroupWalk walk;
    for (cellRecord& cell : notebook.cells) {
        CellFullFormQuery(cell);
        cell.parentCell = walk.place(cell);
    }
    updateHidden(notebook);
    if (notebook.display)
        notebook.display->layoutChanged();
}

void SetCellGroupOpen(cellRecord& head, bool isOpen)
{
    if (!head.group)
        head.group = std::make_unique<GroupState>();
    head.group->kind = isOpen ? GroupState::Open : GroupState::Closed;
    head.group->expression = nullptr;
    updateHidden(head.notebook());
    InvalidateCellLayout(head);
}
