#include "Notebook/View/CellCursors.h"

#include "Cells/CellScope.h"
#include "Cells/InlineCell.h"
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

PointedContent pointInContent(cellRecord& cell, NPoint point)
{
    cellRecord& inside = InnermostCellAt(cell, point);
    const CellScope scope(inside);
    PointedContent place = scope.shown().pointAt(PointFromOutermostCell(inside, point));
    if (!GetCellStyleBool(cell.effectiveStyle, CellStyleCommand::Selectable))
        place.cursor = MouseCursor::Arrow;
    return place;
}

// What is selected can be dragged.
bool isMovable(cellRecord const& cell, int level)
{
    return cell.selectionLevel == level && cell.notebook().selection.cellPart == NoteSelection::OnCell &&
           GetCellStyleBool(GetGlobalCellStyle(), CellStyleCommand::DragAndDrop);
}

}

PointedContent NotePointAt(cellRecord& cell, NPoint point)
{
    if (const PictureGrip grip = PictureGripAt(cell, point); !grip.isNone())
        return pointed(CursorOfGrip(grip));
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
