#include "Notebook/GroupingWalk.h"

#include "Notebook/CellGroups.h"
#include "Notebook/Notebook.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <unordered_set>
#include <vector>

namespace {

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

struct Rule
{
    GroupingKind kind;
    double number; // of titles and sections; a smaller one is further out
};

Rule ruleOf(Cell const& cell)
{
    // What the style that it defines says counts for the cells that have it.
    if (cell.type == CellType::StyleData)
        return {GroupingKind::Normal, 0};
    GroupingValue const& value = GetCellStyleGrouping(cell.style(), StyleOption::CellGroupingRules);
    return {GroupingKind(value.kind), value.number};
}

bool isSection(GroupingKind kind)
{
    return kind <= GroupingKind::Section;
}

bool takesOutput(GroupingKind kind)
{
    return kind == GroupingKind::Input || kind == GroupingKind::Output || kind == GroupingKind::Graphics;
}

bool isTogether(GroupingKind kind)
{
    return kind == GroupingKind::Together || kind == GroupingKind::TogetherNested;
}

// Whether the cell opens a group or has joined the one of its parent.
bool opensGroup(Cell const& cell)
{
    const Rule rule = ruleOf(cell);
    Cell const* const parent = cell.parentCell;
    if (rule.kind == GroupingKind::Normal)
        return false;
    if (!parent)
        return true;
    if (isTogether(rule.kind))
        return ruleOf(*parent).kind != rule.kind || parent->styleName != cell.styleName;
    const bool isResult = rule.kind == GroupingKind::Output || rule.kind == GroupingKind::Graphics;
    return !isResult || !takesOutput(ruleOf(*parent).kind);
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
            heads.push_back({previous, ruleOf(*previous), false});
        for (Cell* head = previous->parentCell; head; head = head->parentCell)
            heads.push_back({head, ruleOf(*head), false});
        std::ranges::reverse(heads);
    }

    // The head that the cell comes under. It may be one itself from then on.
    Cell* place(Cell& cell)
    {
        const Rule rule = ruleOf(cell);
        closeFor(cell, rule);
        Cell* const parent = heads.empty() ? nullptr : heads.back().cell;
        if (!joins(cell, rule))
            heads.push_back({&cell, rule, true});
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
        Rule rule;
        bool isChanged;
    };

    bool joins(Cell const& cell, Rule const& rule) const
    {
        if (rule.kind == GroupingKind::Normal)
            return true;
        if (heads.empty() || isSection(rule.kind) || rule.kind == GroupingKind::Input)
            return false;
        Head const& head = heads.back();
        return isTogether(rule.kind) ? head.rule.kind == rule.kind && head.cell->styleName == cell.styleName
                                     : takesOutput(head.rule.kind);
    }
    void closeFor(Cell const& cell, Rule const& rule)
    {
        while (!heads.empty() && !joins(cell, rule) && !staysOpen(heads.back().rule, rule))
            heads.pop_back();
        if (rule.kind == GroupingKind::Normal)
            while (!heads.empty() && !isSection(heads.back().rule.kind))
                heads.pop_back();
    }
    static bool staysOpen(Rule const& head, Rule const& rule)
    {
        if (isSection(rule.kind))
            return isSection(head.kind) && head.number < rule.number;
        if (rule.kind == GroupingKind::TogetherNested)
            return head.kind != GroupingKind::TogetherNested;
        return isSection(head.kind);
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
