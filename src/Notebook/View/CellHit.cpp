#include "Notebook/View/CellHit.h"

#include "Cells/Cell.h"
#include "Cells/Layout/AttachedCells.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Typeset/GraphicsClicks.h"
#include "Notebook/CellGroups.h"
#include "Notebook/View/BracketMarks.h"
#include "Notebook/View/CellBrackets.h"
#include "Notebook/View/CellLabels.h"
#include "Notebook/View/ErrorIcons.h"
#include "Notebook/View/GroupOpeners.h"

namespace {

bool isIn(Rect const& rect, Point point)
{
    return !rect.isEmpty() && rect.contains(point);
}

// The brackets of groups go from cell to cell; the gaps are only at their ends.
HitPart partOfGroupBracket(Cell const& cell, int level, FixCoord y)
{
    const Rect own = cell.frame.bracket;
    Cell& head = *CellNthParent(const_cast<Cell&>(cell), level);
    Cell const* next = cell.node().next;
    while (next && next->isHidden)
        next = next->node().next;
    if (y >= own.bottom && (!next || !CellIsInGroupOf(head, *next)))
        return HitPart::GapBelow;
    return y < own.top && &head == &cell ? HitPart::GapAbove : HitPart::Bracket;
}

}

CellHit CellHitPart(Cell const& cell, Point point)
{
    if (isIn(ErrorIconRect(cell), point))
        return {HitPart::ErrorIcon};
    if (isIn(cell.frame.opener, point))
        return {HitPart::GroupOpener};

    const Rect bracket = cell.frame.bracket;
    const bool isBesideBracket = point.y >= bracket.top && point.y < bracket.bottom;
    const int level = BracketLevelAt(cell, point.x);
    if (level > 0)
        return {partOfGroupBracket(cell, level, point.y), level};
    if (level == 0 && isIn(CellSizeHandleRect(cell), point))
        return {HitPart::SizeHandle};
    if (isBesideBracket && (level == 0 || CellIsClosed(cell)))
        return {HitPart::Bracket};
    if (isIn(cell.frame.groupIcon, point))
        return {HitPart::Bracket, 1};

    if (CellAttachedAt(cell, point))
        return {HitPart::Content};
    if (isIn(cell.frame.label, point))
        return {HitPart::Label};
    if (isIn(cell.frame.header, point))
        return {HitPart::HeaderLine};
    const Rect content = cell.frame.content;
    const bool isBeside = point.y < content.top || point.y >= content.bottom;
    if (!isBeside || CellOfHandleAt(cell, point))
        return {HitPart::Content};
    return {point.y < content.top ? HitPart::GapAbove : HitPart::GapBelow};
}
