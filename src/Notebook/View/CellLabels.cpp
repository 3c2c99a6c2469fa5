#include "Notebook/View/CellLabels.h"

#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellHeader.h"
#include "Cells/Layout/CellLengths.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Drawing/Fonts/TextDrawing.h"
#include "Drawing/GFX.h"
#include "Notebook/Notebook.h"
#include "Options/StyleOptionNumbers.h"

NRect NoteCellLabelRect(cellRecord const& cell)
{
    const FixCoord width = CellLabelWidth(cell);
    if (width == 0 || CellIsClosed(cell))
        return EmptyRect;
    const FixCoord right = CellFrameRect(cell).left - CellFrameLabelInsets(cell).left -
                           ScaledSides(cell.effectiveStyle, CellStyleCommand::CellFrameLabelMargins).left;
    const FixCoord baseline = CellContentBounds(cell).top + cell.measures.baseline;
    sNoteFont* const font = CellLabelStyle(cell.notebook())->font;
    return {right - width, baseline - GetNoteFontAscent(font), right, baseline + GetNoteFontDescent(font)};
}

void NoteDrawCellLabel(NGraphics& graphics, cellRecord const& cell)
{
    const NRect rect = NoteCellLabelRect(cell);
    if (rect.isEmpty())
        return;
    GFXMoveTo(graphics, rect.left, CellContentBounds(cell).top + cell.measures.baseline, false);
    UnicodeDrawText(graphics, CellLabelStyle(cell.notebook())->font, cell.label);
}

void NoteDrawCellBackgroundAndFrame(NGraphics& graphics, cellRecord const& cell)
{
    const NRect rect = CellFrameRect(cell);
    GFXFillBackgroundRect(graphics, rect, cell.effectiveStyle->font->background, 1);
    const NRect widths = ScaledSides(cell.effectiveStyle, CellStyleCommand::CellFrame);
    if (widths == EmptyRect)
        return;
    graphics.setColor(GetCellStyleColor(cell.effectiveStyle, CellStyleCommand::CellFrameColor));
    const NRect sides[] = {{rect.left, rect.top, rect.left + widths.left, rect.bottom},
                           {rect.right - widths.right, rect.top, rect.right, rect.bottom},
                           {rect.left, rect.top, rect.right, rect.top + widths.top},
                           {rect.left, rect.bottom - widths.bottom, rect.right, rect.bottom}};
    for (NRect const& side : sides)
        if (!side.isEmpty())
            graphics.paintRect(side);
}
