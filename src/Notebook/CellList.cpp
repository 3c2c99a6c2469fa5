#include "Notebook/CellList.h"

#include "Options/CellStyle.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <tuple>
#include <utility>

namespace {

// xorshift: the tree is balanced as long as priorities are mixed.
std::uint32_t nextPriority()
{
    static std::uint32_t state = 2463534242u;
    state ^= state << 13;
    state ^= state >> 17;
    state ^= state << 5;
    return state;
}

FixCoord shownHeight(Cell const& cell)
{
    return cell.isHidden ? 0 : cell.measures.height;
}

bool breaksPage(Cell const& cell, StyleOption option)
{
    return GetCellStyleKeyword<Decision>(cell.ownStyle(), option) == Decision::True;
}

// Above the first cell no page breaks.
int breaksPageAbove(Cell const& cell)
{
    return cell.node().previous && breaksPage(cell, StyleOption::PageBreakAbove);
}

CellNode::Totals const& totalsOf(Cell const* cell)
{
    static const CellNode::Totals none;
    return cell ? cell->node().totals : none;
}

auto valuesOf(CellNode::Totals const& totals)
{
    return std::tie(totals.height, totals.width, totals.cells, totals.shown, totals.selected,
                    totals.pageBreaks);
}

// What stands before the cell, counted by that total.
template <class Value>
Value sumBefore(Cell const& cell, Value CellNode::Totals::*total)
{
    Value sum = totalsOf(cell.node().left).*total;
    for (Cell const* at = &cell; Cell const* const up = at->node().up; at = up)
        if (up->node().right == at)
            sum += up->node().totals.*total - at->node().totals.*total;
    return sum;
}

template <class Value>
Value ownPart(Cell const& cell, Value CellNode::Totals::*total)
{
    return cell.node().totals.*total - totalsOf(cell.node().left).*total - totalsOf(cell.node().right).*total;
}

// Of those that the total counts, from 0; null when there are not so many.
Cell* nth(Cell* cell, int CellNode::Totals::*total, int n)
{
    while (cell && n >= 0) {
        const int left = totalsOf(cell->node().left).*total;
        if (n < left) {
            cell = cell->node().left;
            continue;
        }
        n -= left;
        if (ownPart(*cell, total) > 0 && n-- == 0)
            return cell;
        cell = cell->node().right;
    }
    return nullptr;
}

}

bool CellList::addUp(Cell& cell)
{
    CellNode& node = cell.ownNode;
    CellNode::Totals sum;
    sum.cells = 1;
    sum.shown = !cell.isHidden;
    sum.height = shownHeight(cell);
    sum.width = cell.isHidden ? 0 : cell.measures.width;
    sum.selected = cell.selectionLevel >= 0;
    sum.pageBreaks = breaksPageAbove(cell) + int(breaksPage(cell, StyleOption::PageBreakBelow));
    for (Cell const* const child : {node.left, node.right}) {
        CellNode::Totals const& part = totalsOf(child);
        sum.cells += part.cells;
        sum.shown += part.shown;
        sum.height += part.height;
        sum.width = std::max(sum.width, part.width);
        sum.selected += part.selected;
        sum.pageBreaks += part.pageBreaks;
    }
    const bool isSame = valuesOf(node.totals) == valuesOf(sum) && node.countersStamp == 0;
    node.totals = sum;
    node.countersStamp = 0;
    return !isSame;
}

void CellList::addUpBetween(Cell* cell, int first, int last)
{
    if (!cell || first > last)
        return;
    const int before = totalsOf(cell->ownNode.left).cells;
    if (first < before)
        addUpBetween(cell->ownNode.left, first, std::min(last, before - 1));
    if (last > before)
        addUpBetween(cell->ownNode.right, std::max(first - before - 1, 0), last - before - 1);
    addUp(*cell);
}

CellList::~CellList()
{
    while (lastCell)
        remove(*lastCell);
}

CellNode::Totals CellList::totals() const
{
    return totalsOf(root);
}

Cell& CellList::insertBefore(CellOwner cell, Cell* anchor)
{
    Cell* const next = anchor ? anchor : firstCell;
    return link(std::move(cell), next ? next->ownNode.previous : nullptr, next);
}

Cell& CellList::insertBehind(CellOwner cell, Cell* anchor)
{
    Cell* const previous = anchor ? anchor : lastCell;
    return link(std::move(cell), previous, previous ? previous->ownNode.next : nullptr);
}

Cell& CellList::link(CellOwner handle, Cell* previous, Cell* next)
{
    ++changes;
    Cell& cell = *handle;
    CellNode& node = cell.ownNode;
    node = {};
    node.owner = std::move(handle);
    node.priority = nextPriority();
    node.previous = previous;
    node.next = next;
    (previous ? previous->ownNode.next : firstCell) = &cell;
    (next ? next->ownNode.previous : lastCell) = &cell;

    // Of two neighbours one always has room beside the other.
    if (previous && !previous->ownNode.right) {
        previous->ownNode.right = &cell;
        node.up = previous;
    } else if (next) {
        next->ownNode.left = &cell;
        node.up = next;
    } else {
        root = &cell;
    }
    contributionChanged(cell);
    while (node.up && node.up->ownNode.priority < node.priority)
        rotateUp(cell);
    return cell;
}

void CellList::replaceChild(Cell* parent, Cell* child, Cell* other)
{
    if (!parent)
        root = other;
    else
        (parent->ownNode.left == child ? parent->ownNode.left : parent->ownNode.right) = other;
    if (other)
        other->ownNode.up = parent;
}

void CellList::rotateUp(Cell& cell)
{
    Cell& parent = *cell.ownNode.up;
    const bool isLeft = parent.ownNode.left == &cell;
    Cell*& inner = isLeft ? cell.ownNode.right : cell.ownNode.left;
    replaceChild(parent.ownNode.up, &parent, &cell);
    (isLeft ? parent.ownNode.left : parent.ownNode.right) = inner;
    if (inner)
        inner->ownNode.up = &parent;
    inner = &parent;
    parent.ownNode.up = &cell;
    addUp(parent);
    addUp(cell);
}

CellOwner CellList::remove(Cell& cell)
{
    ++changes;
    CellNode& node = cell.ownNode;
    while (node.left && node.right)
        rotateUp(node.left->ownNode.priority > node.right->ownNode.priority ? *node.left : *node.right);
    Cell* const parent = node.up;
    replaceChild(parent, &cell, node.left ? node.left : node.right);

    Cell* const next = node.next;
    (node.previous ? node.previous->ownNode.next : firstCell) = next;
    (next ? next->ownNode.previous : lastCell) = node.previous;
    CellOwner handle = std::move(node.owner);
    node = {};
    if (next && next == firstCell)
        contributionChanged(*next);
    if (parent)
        contributionChanged(*parent);
    return handle;
}

void CellList::contributionChanged(Cell& cell)
{
    for (Cell* at = &cell; at && addUp(*at); at = at->node().up)
        ;
}

void CellList::contributionsChanged(Cell& first, Cell& last)
{
    addUpBetween(root, indexOf(first), indexOf(last));
}

int CellList::indexOf(Cell const& cell) const
{
    return sumBefore(cell, &CellNode::Totals::cells);
}

std::int64_t CellList::topOf(Cell const& cell) const
{
    return sumBefore(cell, &CellNode::Totals::height);
}

int CellList::pageBreaksBefore(Cell const& cell) const
{
    return sumBefore(cell, &CellNode::Totals::pageBreaks) + breaksPageAbove(cell);
}

Cell* CellList::at(int index) const
{
    Cell* cell = index >= 0 ? root : nullptr;
    while (cell) {
        const int before = totalsOf(cell->node().left).cells;
        if (index == before)
            return cell;
        cell = index < before ? cell->node().left : cell->node().right;
        if (index > before)
            index -= before + 1;
    }
    return nullptr;
}

Cell* CellList::atHeight(std::int64_t height) const
{
    if (totals().height <= 0)
        return nullptr;
    height = std::clamp<std::int64_t>(height, 0, totals().height - 1);
    Cell* cell = root;
    for (;;) {
        const std::int64_t above = totalsOf(cell->node().left).height;
        const std::int64_t own = ownPart(*cell, &CellNode::Totals::height);
        if (height < above) {
            cell = cell->node().left;
        } else if (height < above + own) {
            return cell;
        } else {
            height -= above + own;
            cell = cell->node().right;
        }
    }
}

Cell* CellList::nextSelected(Cell const* from) const
{
    return nth(root, &CellNode::Totals::selected, from ? sumBefore(*from, &CellNode::Totals::selected) : 0);
}

Cell* CellList::previousSelected(Cell const* from) const
{
    const int count =
        from ? sumBefore(*from, &CellNode::Totals::selected) + ownPart(*from, &CellNode::Totals::selected)
             : totals().selected;
    return nth(root, &CellNode::Totals::selected, count - 1);
}

Cell* CellList::nextShown(Cell const& cell) const
{
    return nth(root, &CellNode::Totals::shown,
               sumBefore(cell, &CellNode::Totals::shown) + ownPart(cell, &CellNode::Totals::shown));
}

Cell* CellList::previousShown(Cell const& cell) const
{
    return nth(root, &CellNode::Totals::shown, sumBefore(cell, &CellNode::Totals::shown) - 1);
}

int CellList::selectedBetween(Cell const& first, Cell const& last) const
{
    return sumBefore(last, &CellNode::Totals::selected) + ownPart(last, &CellNode::Totals::selected) -
           sumBefore(first, &CellNode::Totals::selected);
}
