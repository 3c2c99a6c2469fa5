#include "Text/Editing/TextSelectionDrawing.h"

#include "Editing/SelectionPainting.h"
#include "Options/CellStyle.h"
#include "Options/NoteFont.h"
#include "Options/StyleOptionNumbers.h"
#include "Text/Editing/TextSelection.h"
#include "Text/VXRec.h"

void DrawTextSelection(NGraphics& graphics, VXRec const& text, TextSelection const& selection, NPoint origin,
                       SelectionLook const& look)
{
    sCellStyle const* const style = text.runs().at(selection.start).style;
    if (!GetCellStyleBool(style, CellStyleCommand::ShowSelection))
        return;
    if (selection.isCaret()) {
        NRect caret = text.caretRect(selection.start);
        OffsetNRect(caret, origin.x, origin.y);
        if (look.isActive && look.showsCaret)
            PaintCaret(graphics, caret, GetNoteFontExactMagnification(style->font));
        return;
    }
    std::array<NRect, 3> lines = text.highlightRects(selection.start, selection.end);
    for (NRect& line : lines)
        OffsetNRect(line, origin.x, origin.y);
    PaintHighlight(graphics, lines, style->font, look.isActive);
}

NRect TextSelectionArea(VXRec const& text, TextSelection const& selection)
{
    NRect area = text.caretRect(selection.start);
    if (!selection.isCaret())
        for (NRect const& line : text.highlightRects(selection.start, selection.end))
            if (!line.isEmpty())
                area.unionWith(line);
    InsetNRect(area, -FixCoordsPerPoint, -FixCoordsPerPoint);
    return area;
}
