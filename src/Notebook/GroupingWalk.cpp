#include "Notebook/GroupingWalk.h"

#include "Notebook/CellGroups.h"
#include "Notebook/Notebook.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <unordered_set>
#include <vector>

namespace {

using enum GroupingRule;

// The number is that of titles and sections; a smaller one is further out.
GroupingValue groupingOf(Cell const& cell)
{
    // What the style that it defines says counts for the cells that have it.
    if (cell.type == CellType::StyleData)
        return {NormalGrouping, 0};
    return GetCellStyleGrouping(cell.style(), StyleOption::CellGroupingRules);
}

bool isSection(GroupingRule rule)
{
    return rule <= SectionGrouping;
}

bool takesOutput(GroupingRule rule)
{
    return rule == InputGrouping || rule == OutputGrouping || rule == GraphicsGrouping;
}

bool isTogether(GroupingRule rule)
{
    return rule == GroupTogetherGrouping || rule == GroupTogetherNestedGrouping;
}

// Whether the cell opens a group or has joined the one of its parent.
bool opensGroup(Cell const& cell)
{
    const GroupingValue grouping = groupingOf(cell);
    Cell const* const parent = cell.parentCell;
    if (grouping.rule == NormalGrouping)
        return false;
    if (!parent)
        return true;
    if (isTogether(grouping.rule))
        return groupingOf(*parent).rule != grouping.rule || parent->styleName != cell.styleName;
    const bool isResult = grouping.rule == OutputGrouping || grouping.rule == GraphicsGrouping;
    return !isResult || !takesOutput(groupingOf(*parent).rule);
}

// The heads that are open behind a cell, the innermost last.
class OpenHeads
{
public:
    explicit OpenHeads(Cell* previous)
    {
        if (!previous)
            return;
        if (opensGroup(*previous))
            heads.push_back({previous, groupingOf(*previous), false});
        for (Cell* head = previous->parentCell; head; head = head->parentCell)
            heads.push_back({head, groupingOf(*head), false});
        std::ranges::reverse(heads);
    }

    // The head that the cell comes under. It may be one itself from then on.
    Cell* place(Cell& cell)
    {
        const GroupingValue grouping = groupingOf(cell);
        closeFor(cell, grouping);
        Cell* const parent = heads.empty() ? nullptr : heads.back().cell;
        if (!joins(cell, grouping))
            heads.push_back({&cell, grouping, true});
        return parent;
    }
    // Whether the heads are those of before the change.
    bool areUnchanged() const { return std::ranges::none_of(heads, &Head::isChanged); }
    void markUnchanged(Cell& cell)
    {
        if (!heads.empty() && heads.back().cell == &cell)
            heads.back().isChanged = false;
    }

private:
    struct Head
    {
        Cell* cell;
        GroupingValue grouping;
        bool isChanged;
    };

    bool joins(Cell const& cell, GroupingValue const& grouping) const
    {
        if (grouping.rule == NormalGrouping)
            return true;
        if (heads.empty() || isSection(grouping.rule) || grouping.rule == InputGrouping)
            return false;
        Head const& head = heads.back();
        return isTogether(grouping.rule)
                   ? head.grouping.rule == grouping.rule && head.cell->styleName == cell.styleName
                   : takesOutput(head.grouping.rule);
    }
    void closeFor(Cell const& cell, GroupingValue const& grouping)
    {
        while (!heads.empty() && !joins(cell, grouping) && !staysOpen(heads.back().grouping, grouping))
            heads.pop_back();
        if (grouping.rule == NormalGrouping)
            while (!heads.empty() && !isSection(heads.back().grouping.rule))
                heads.pop_back();
    }
    static bool staysOpen(GroupingValue const& head, GroupingValue const& grouping)
    {
        if (isSection(grouping.rule))
            return isSection(head.rule) && head.number < grouping.number;
        if (grouping.rule == GroupTogetherNestedGrouping)
            return head.rule != GroupTogetherNestedGrouping;
        return isSection(head.rule);
    }

    std::vector<Head> heads;
};

// The nearest of the heads that the user has given the cell whose group reaches up to it.
Cell* reachableParent(Cell& cell)
{
    Cell const* const previous = cell.node().previous;
    Cell* head = cell.parentCell;
    while (head && !(previous && CellIsInGroupOf(*head, *previous)))
        head = head->parentCell;
    return head;
}

}

GroupedCells GroupCells(Notebook& notebook, Cell& first, Cell const* behind)
{
    const bool isByHand = IsGroupedByHand(notebook);
    OpenHeads heads(isByHand ? nullptr : first.node().previous);
    std::unordered_set<Cell const*> movedHeads;
    GroupedCells result;
    bool isBehindChange = false;
    for (Cell* cell = &first;; cell = cell->node().next) {
        isBehindChange |= cell == behind;
        Cell* const parent = isByHand ? reachableParent(*cell) : heads.place(*cell);
        const bool isSame = parent == cell->parentCell;
        if (!isSame)
            result.moved.push_back(cell);
        cell->parentCell = parent;
        // What the user has put under a cell that moves goes with it, out of the groups around.
        const bool movesAlong = isByHand && (!isSame || movedHeads.contains(parent));
        if (movesAlong)
            movedHeads.insert(cell);
        if (isBehindChange && isSame)
            heads.markUnchanged(*cell);
        if ((isBehindChange && isSame && !movesAlong && heads.areUnchanged()) || !cell->node().next) {
            result.last = cell;
            return result;
        }
    }
}
