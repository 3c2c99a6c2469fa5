#include "Notebook/View/CellLabels.h"

#include "Cells/InlineCell.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellHeader.h"
#include "Cells/Layout/CellLengths.h"
#include "Drawing/DrawingCalls.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Drawing/Fonts/TextDrawing.h"
#include "Notebook/Notebook.h"
#include "Options/StyleOptionNumbers.h"

void DrawCellLabel(Graphics& graphics, Cell const& cell)
{
    if (cell.frame.label.isEmpty())
        return;
    graphics.moveTo(cell.frame.label.left, cell.frame.content.top + cell.measures.baseline);
    DrawTextAtCurrentPoint(graphics, CellLabelStyle(cell.notebook())->font, cell.label);
}

void DrawCellBackgroundAndFrame(Graphics& graphics, Cell const& cell)
{
    Rect const &rect = cell.frame.border, &widths = cell.frame.lines;
    TypedColor const& background = cell.style()->font->background;
    if (!cell.isInline() || HasOwnGround(cell, background))
        PaintBackgroundRect(graphics, rect, background, cell.notebook().windowFrame());
    if (widths == EmptyRect)
        return;
    graphics.setColor(GetCellStyleColor(cell.style(), StyleOption::CellFrameColor));
    const Rect sides[] = {{rect.left, rect.top, rect.left + widths.left, rect.bottom},
                          {rect.right - widths.right, rect.top, rect.right, rect.bottom},
                          {rect.left, rect.top, rect.right, rect.top + widths.top},
                          {rect.left, rect.bottom - widths.bottom, rect.right, rect.bottom}};
    for (Rect const& side : sides)
        if (!side.isEmpty())
            graphics.paintRect(side);
}
