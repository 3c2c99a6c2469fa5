#include "Text/Editing/TextSelectionDrawing.h"

#include "Editing/SelectionPainting.h"
#include "Options/CellStyle.h"
#include "Options/Font.h"
#include "Options/StyleOptionNumbers.h"
#include "Text/Editing/TextSelection.h"
#include "Text/StyledText.h"

void DrawTextSelection(Graphics& graphics, StyledText const& text, TextSelection const& selection,
                       Point origin, SelectionLook const& look)
{
    CellStyle const* const style = text.runs().at(selection.start).style;
    if (!GetCellStyleBool(style, StyleOption::ShowSelection))
        return;
    if (selection.isCaret()) {
        Rect caret = text.caretRect(selection.start);
        OffsetRect(caret, origin.x, origin.y);
        if (look.isActive && look.showsCaret)
            PaintCaret(graphics, caret, GetFontExactMagnification(style->font));
        return;
    }
    std::array<Rect, 3> lines = text.highlightRects(selection.start, selection.end);
    for (Rect& line : lines)
        OffsetRect(line, origin.x, origin.y);
    PaintHighlight(graphics, lines, style->font, look.isActive);
}

Rect TextSelectionArea(StyledText const& text, TextSelection const& selection)
{
    Rect area = text.caretRect(selection.start);
    if (!selection.isCaret())
        for (Rect const& line : text.highlightRects(selection.start, selection.end))
            if (!line.isEmpty())
                area.unionWith(line);
    InsetRect(area, -FixCoordsPerPoint, -FixCoordsPerPoint);
    return area;
}
