#include "Notebook/View/CellCursors.h"

#include "Cells/CellScope.h"
#include "Cells/InlineCell.h"
#include "Cells/Typeset/GraphicsClicks.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/Input/PictureResize.h"
#include "Notebook/Notebook.h"
#include "Notebook/View/CellHit.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Resources/TextResources.h"

namespace {

PointedContent pointed(MouseCursor cursor)
{
    PointedContent place;
    place.cursor = cursor;
    return place;
}

// What is selected can be dragged.
bool canDrag()
{
    return GetCellStyleBool(GetGlobalCellStyle(), StyleOption::DragAndDrop);
}

bool isMovable(Cell const& cell, int level)
{
    return cell.selectionLevel == level && cell.notebook().selection.cellPart == NotebookSelection::OnCell &&
           canDrag();
}

PointedContent pointInContent(Cell& cell, Point point)
{
    Cell* const drawnOn = DrawnCellAt(cell, point);
    Cell* const held = drawnOn ? drawnOn : CellOfHandleAt(cell, point);
    Cell& inside = held ? *held : PointedCellAt(cell, point);
    const auto isSelectable = [](Cell const& each) { return each.isOn(StyleOption::Selectable); };
    const CellScope scope(inside);
    const Point inCell = PointFromOutermostCell(inside, point);
    PointedContent place = scope.shown().pointAt(inCell);
    if (held)
        return place;
    NotebookSelection const& selection = cell.notebook().selection;
    const bool isOnSelection = selection.content && selection.anchorCell == &inside &&
                               scope.shown().isInSelection(*selection.content, inCell);
    if (!isSelectable(cell) || !isSelectable(inside) || (isOnSelection && canDrag()))
        place.cursor = MouseCursor::Arrow;
    return place;
}

}

PointedContent PointAtCell(Cell& cell, Point point)
{
    if (const std::optional<PictureHandle> grip = PictureHandleAt(cell, point)) {
        // A plot tells its coordinates also while it is selected.
        PointedContent place = grip->isPicture() ? pointInContent(cell, point) : PointedContent();
        place.cursor = CursorOfPictureHandle(*grip);
        return place;
    }
    const CellHit hit = CellHitPart(cell, point);
    switch (hit.part) {
    case HitPart::Content:
        return pointInContent(cell, point);
    case HitPart::Bracket:
        return pointed(isMovable(cell, hit.level) ? MouseCursor::Arrow : MouseCursor::Bracket);
    case HitPart::SizeHandle:
        return pointed(MouseCursor::ResizeCell);
    case HitPart::HeaderLine:
        return pointed(MouseCursor::CellName);
    case HitPart::GapBelow:
    case HitPart::GapAbove:
        return pointed(MouseCursor::BetweenCells);
    case HitPart::ErrorIcon: {
        PointedContent place;
        place.tooltip = MakeStringExpr(GetTextResourceString(TextResource::toolTipCellBracket));
        return place;
    }
    case HitPart::Label:
    case HitPart::GroupOpener:
        break;
    }
    return {};
}
