#include "Notebook/View/CellLabels.h"

#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellLengths.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Drawing/Fonts/TextDrawing.h"
#include "Drawing/GFX.h"
#include "Drawing/Port.h"
#include "Notebook/Notebook.h"
#include "Options/Values/OptionStyles.h"

namespace {

constexpr int LabelAbove = 3;

sCellStyle* labelStyle(Notebook& notebook)
{
    NamedStyleRequest request;
    request.notebook = &notebook;
    request.name = "CellLabel";
    request.inherit = true;
    sCellStyle* const style = GetNamedCellStyle(request);
    return style ? style : notebook.resolvedStyle();
}

}

void NoteDrawCellLabel(cellRecord const& cell)
{
    constexpr FixCoord gap = 2 * FixCoordsPerPoint;
    sCellStyle const* const style = cell.effectiveStyle;
    if (cell.label.empty() || !GetCellStyleBool(style, CellStyleCommand::ShowCellLabel) ||
        GetCellStyleInt(style, CellStyleCommand::CellLabelPositioning) == LabelAbove)
        return;
    sNoteFont* const font = labelStyle(cell.notebook())->font;
    const NRect frame = CellFrameRect(cell);
    const FixCoord right =
        frame.left - gap - ScaledSides(style, CellStyleCommand::CellFrameLabelMargins).left;
    const FixCoord width = GetWidthOfString(font, cell.label);
    if (width > right)
        return; // it has no room in the margin
    GFXMoveTo(GetCurrentGraphics(), right - width, CellContentBounds(cell).top + cell.measures.baseline,
              false);
    UnicodeDrawText(font, cell.label);
}

void NoteDrawCellBackgroundAndFrame(cellRecord const& cell)
{
    NGraphics* const graphics = GetCurrentGraphics();
    const NRect rect = CellFrameRect(cell);
    GFXFillBackgroundRect(graphics, rect, cell.effectiveStyle->font->background, 1);
    const NRect widths = ScaledSides(cell.effectiveStyle, CellStyleCommand::CellFrame);
    if (widths == EmptyRect)
        return;
    GFXSetColor(graphics, GetCellStyleColor(cell.effectiveStyle, CellStyleCommand::CellFrameColor));
    const NRect sides[] = {{rect.left, rect.top, rect.left + widths.left, rect.bottom},
                           {rect.right - widths.right, rect.top, rect.right, rect.bottom},
                           {rect.left, rect.top, rect.right, rect.top + widths.top},
                           {rect.left, rect.bottom - widths.bottom, rect.right, rect.bottom}};
    for (NRect const& side : sides)
        if (!side.isEmpty())
            GFXPaintRect(graphics, side);
}
