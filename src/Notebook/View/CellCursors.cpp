#include "Notebook/View/CellCursors.h"

#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/InlineCell.h"
#include "Cells/Layout/CellGeometry.h"
#include "Notebook/Notebook.h"
#include "Notebook/View/CellBrackets.h"
#include "Notebook/View/GroupOpeners.h"
#include "Options/CellStyle.h"
#include "Options/GlobalStyles.h"

MouseCursor NoteCursorAt(cellRecord& cell, NPoint point)
{
    if (const int level = NoteBracketLevelAt(cell, point.x); level >= 0) {
        // What is selected can be dragged.
        const bool isMovable = cell.selectionLevel == level &&
                               GetCellStyleBool(GetGlobalCellStyle(), CellStyleCommand::DragAndDrop);
        return isMovable ? MouseCursor::Arrow : MouseCursor::Bracket;
    }
    const NRect content = CellContentBounds(cell), opener = NoteGroupOpenerRect(cell);
    if (!opener.isEmpty() && opener.contains(point))
        return MouseCursor::Arrow;
    if (point.y < content.top || point.y >= content.bottom)
        return MouseCursor::BetweenCells;
    if (!GetCellStyleBool(cell.effectiveStyle, CellStyleCommand::Selectable))
        return MouseCursor::Arrow;
    cellRecord& inside = InnermostCellAt(cell, point);
    const CellScope scope(inside);
    CellContent const& shown = scope.shown();
    return shown.type() == CellType::Typeset ? shown.pointAt(PointFromOutermostCell(inside, point)).cursor
                                             : MouseCursor::Text;
}
