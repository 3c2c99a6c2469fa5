#include "Notebook/View/CellLabels.h"

#include "Cells/CellOperations.h"
#include "Cells/InlineHost.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellLengths.h"
#include "Drawing/ControlInfo.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Drawing/Fonts/TextDrawing.h"
#include "Drawing/GFX.h"
#include "Drawing/Port.h"
#include "Foundation/Transform2D.h"
#include "Notebook/CellGroups.h"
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

// Empty where no label shows, or the margin has no room for it.
NRect labelRect(cellRecord const& cell)
{
    constexpr FixCoord gap = 2 * FixCoordsPerPoint;
    sCellStyle const* const style = cell.effectiveStyle;
    if (cell.label.empty() || !GetCellStyleBool(style, CellStyleCommand::ShowCellLabel) ||
        GetCellStyleInt(style, CellStyleCommand::CellLabelPositioning) == LabelAbove)
        return EmptyRect;
    const NRect frame = CellFrameRect(cell);
    const FixCoord right =
        frame.left - gap - ScaledSides(style, CellStyleCommand::CellFrameLabelMargins).left;
    const FixCoord width = GetWidthOfString(labelStyle(cell.notebook())->font, cell.label);
    return width > right ? EmptyRect : NRect{right - width, frame.top, right, frame.bottom};
}

}

void NoteDrawCellLabel(cellRecord const& cell)
{
    const NRect rect = labelRect(cell);
    if (rect.isEmpty())
        return;
    sNoteFont* const font = labelStyle(cell.notebook())->font;
    GFXMoveTo(GetCurrentGraphics(), rect.left, CellContentBounds(cell).top + cell.measures.baseline, false);
    UnicodeDrawText(font, cell.label);
}

void NoteDrawAttachedCells(cellRecord const& cell, NRect const& area)
{
    if (!cell.attached)
        return;
    NGraphics* const graphics = GetCurrentGraphics();
    for (int place = 0; place < AttachedCells::Count; ++place) {
        cellRecord* const attached = cell.attached->cells[std::size_t(place)].get();
        NRect const& rect = cell.attached->rects[std::size_t(place)];
        NRect visible;
        if (!attached || !SectNRect(rect, area, visible))
            continue;
        OffsetNRect(visible, -rect.left, -rect.top);
        Transform2D placement;
        placement.translate(FixCoordToPoints(rect.left), FixCoordToPoints(rect.top));
        GFXGSave(graphics);
        GFXConcatTransform(graphics, placement);
        CellDraw(*attached, visible);
        GFXGRestore(graphics);
    }
}

// Beside the label, on the line of the cell's first text.
NRect NoteGroupOpenerRect(cellRecord const& cell)
{
    constexpr FixCoord side = 11 * FixCoordsPerPoint, gap = 3 * FixCoordsPerPoint;
    const bool isShown =
        CellIsGroupHead(cell) && GetCellStyleBool(cell.effectiveStyle, CellStyleCommand::ShowGroupOpener);
    if (!isShown)
        return EmptyRect;
    const NRect label = labelRect(cell), frame = CellFrameRect(cell);
    const FixCoord right = (label.isEmpty() ? frame.left : label.left) - gap;
    const FixCoord bottom = CellContentBounds(cell).top + cell.measures.baseline + FixCoordsPerPoint;
    return right < side ? EmptyRect : NRect{right - side, bottom - side, right, bottom};
}

void NoteDrawGroupOpener(cellRecord const& cell)
{
    OpenerInfo info;
    info.bounds = NoteGroupOpenerRect(cell);
    if (info.bounds.isEmpty())
        return;
    info.open = CellGroupState(cell) == GroupState::Open;
    GFXDrawOpener(GetCurrentGraphics(), info);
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
