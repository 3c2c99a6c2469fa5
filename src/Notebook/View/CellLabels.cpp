#include "Notebook/View/CellLabels.h"

#include "Cells/InlineCell.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellHeader.h"
#include "Cells/Layout/CellLengths.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Drawing/Fonts/TextDrawing.h"
#include "Drawing/GFX.h"
#include "Notebook/Notebook.h"
#include "Options/StyleOptionNumbers.h"

void NoteDrawCellLabel(NGraphics& graphics, cellRecord const& cell)
{
    if (cell.frame.label.isEmpty())
        return;
    GFXMoveTo(graphics, cell.frame.label.left, cell.frame.content.top + cell.measures.baseline, false);
    UnicodeDrawText(graphics, CellLabelStyle(cell.notebook())->font, cell.label);
}

void NoteDrawCellBackgroundAndFrame(NGraphics& graphics, cellRecord const& cell)
{
    NRect const &rect = cell.frame.border, &widths = cell.frame.lines;
    TypedColor const& background = cell.style()->font->background;
    if (!cell.isInline() || HasOwnGround(cell, background))
        GFXFillBackgroundRect(graphics, rect, background, cell.notebook().windowFrame());
    if (widths == EmptyRect)
        return;
    graphics.setColor(GetCellStyleColor(cell.style(), CellStyleCommand::CellFrameColor));
    const NRect sides[] = {{rect.left, rect.top, rect.left + widths.left, rect.bottom},
                           {rect.right - widths.right, rect.top, rect.right, rect.bottom},
                           {rect.left, rect.top, rect.right, rect.top + widths.top},
                           {rect.left, rect.bottom - widths.bottom, rect.right, rect.bottom}};
    for (NRect const& side : sides)
        if (!side.isEmpty())
            graphics.paintRect(side);
}
