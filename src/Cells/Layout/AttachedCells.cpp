#include "Cells/Layout/AttachedCells.h"

#include "Cells/CellOperations.h"
#include "Cells/InlineHost.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellHeader.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Layout/CellLengths.h"
#include "Drawing/NGraphics.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/ParseExpr.h"
#include "Files/ReadCell.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/Transform2D.h"
#include "Notebook/Notebook.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Synaptor/Handles.h"

namespace {

using Side = AttachedCells::Place;

// None for a place without a cell.
ExprObject const* valueFor(sCellStyle const* style, Side place)
{
    if (place == AttachedCells::Dingbat)
        return GetCellStyleExpr(style, CellStyleCommand::CellDingbat);
    ExprObject const* const labels = GetCellStyleExpr(style, CellStyleCommand::CellFrameLabels);
    const int row = place == AttachedCells::BottomLabel || place == AttachedCells::TopLabel ? 2 : 1;
    const int column = place == AttachedCells::RightLabel || place == AttachedCells::TopLabel ? 2 : 1;
    if (!labels->isList() || labels->length() < row || labels->part(row)->length() < column)
        return nullptr;
    return labels->part(row)->part(column);
}

bool isNone(ExprObject const* value)
{
    return !value || value == ExprRef(Symbol::None).get();
}

// Null when the value is no cell and nothing that can be the content of one.
CellHandle readAttachedCell(cellRecord& cell, ExprObject const* value, Side place)
{
    const SYLinkHandle link(SYLoopbackOpen(ExprLinkEnvironment()));
    if (!link || !value->putToLink(link.get()))
        return nullptr;
    CellHandle attached = ReadCellFromExpression(link.get(), cell.notebook());
    if (!attached)
        return nullptr;
    if (!attached->styleName)
        attached->styleName = InternCString(place == AttachedCells::Dingbat ? "CellDingbat" : "FrameLabel");
    attached->setOwnStyle(SetCellStyleBool(attached->ownStyle(), CellStyleCommand::Selectable, false));
    attached->parentCell = &cell;
    attached->inlineHost = std::make_unique<InlineHost>();
    return attached;
}

// What the cell says about its text holds for the labels too.
void layOut(cellRecord& attached, cellRecord const& cell)
{
    InlineHost& host = *attached.inlineHost;
    sCellStyle* const style = CellStyleWithoutValues(cell.style());
    if (std::exchange(host.style, style) != style)
        attached.forgetStyle();
    const FixCoord width = CellPageWidth(cell);
    if (std::exchange(host.formatWidth, width) != width || cell.formatsAnew)
        attached.laidOutGeneration = 0;
    attached.formatsAnew |= cell.formatsAnew;
    LayoutCell(attached);
}

FixCoord baselineOf(cellRecord const& cell)
{
    return cell.frame.content.top + cell.measures.baseline;
}

NPoint cornerOf(cellRecord const& cell, Side place)
{
    cellRecord const& attached = *cell.attached->cells[place];
    const FixCoord width = attached.measures.width, height = attached.measures.height;
    const NRect frame = cell.frame.border;
    const NRect margins = ScaledSides(cell.style(), CellStyleCommand::CellFrameLabelMargins);
    const auto besideFrame = [&](FixCoord left) -> NPoint {
        return {left, CellBaselineIsBaseline(attached) ? baselineOf(cell) - baselineOf(attached)
                                                       : (frame.top + frame.bottom - height) / 2};
    };
    const FixCoord centred = (frame.left + frame.right - width) / 2;
    switch (place) {
    case AttachedCells::LeftLabel:
        return besideFrame(frame.left - margins.left - width);
    case AttachedCells::RightLabel:
        return besideFrame(frame.right + margins.right);
    case AttachedCells::BottomLabel:
        return {centred, frame.bottom + margins.bottom};
    case AttachedCells::TopLabel:
        return {centred, frame.top - margins.top - height};
    default: {
        constexpr FixCoord gap = 2 * FixCoordsPerPoint;
        const FixCoord right = cell.attached->cells[AttachedCells::LeftLabel]
                                   ? cell.attached->rects[AttachedCells::LeftLabel].left - gap
                                   : frame.left - margins.left;
        return {right - width - CellLabelWidth(cell), baselineOf(cell) - baselineOf(attached)};
    }
    }
}

void drawAttachedCell(NGraphics& graphics, cellRecord& attached, NRect const& place, NRect area)
{
    if (!SectNRect(area, place, area))
        return;
    OffsetNRect(area, -place.left, -place.top);
    graphics.gsave();
    graphics.concatTransform(
        Transform2D(1, 0, 0, 1, FixCoordToPoints(place.left), FixCoordToPoints(place.top)));
    CellDraw(graphics, attached, area);
    graphics.grestore();
}

}

void UpdateAttachedCells(cellRecord& cell)
{
    if (cell.isInline())
        return;
    for (int index = 0; index < AttachedCells::Count; ++index) {
        const Side place = Side(index);
        ExprObject const* const value = valueFor(cell.style(), place);
        if (!cell.attached) {
            if (isNone(value))
                continue;
            cell.attached = std::make_unique<AttachedCells>();
        }
        if (cell.attached->values[place].get() != value) {
            cell.attached->values[place] = ExprRef(value);
            cell.attached->cells[place] = isNone(value) ? nullptr : readAttachedCell(cell, value, place);
        }
        if (CellHandle const& attached = cell.attached->cells[place])
            layOut(*attached, cell);
    }
}

void PlaceAttachedCells(cellRecord& cell)
{
    if (!cell.attached)
        return;
    for (int index = 0; index < AttachedCells::Count; ++index) {
        CellHandle const& attached = cell.attached->cells[index];
        if (!attached)
            continue;
        const NPoint corner = attached->inlineHost->place = cornerOf(cell, Side(index));
        cell.attached->rects[index] = {corner.x, corner.y, corner.x + attached->measures.width,
                                       corner.y + attached->measures.height};
    }
}

cellRecord* CellAttachedAt(cellRecord const& cell, NPoint point)
{
    if (!cell.attached || CellIsClosed(cell))
        return nullptr;
    for (int index = 0; index < AttachedCells::Count; ++index)
        if (cell.attached->cells[index] && cell.attached->rects[index].contains(point))
            return cell.attached->cells[index].get();
    return nullptr;
}

void CellDrawAttached(NGraphics& graphics, cellRecord const& cell, NRect const& area)
{
    if (!cell.attached || CellIsClosed(cell))
        return;
    for (int index = 0; index < AttachedCells::Count; ++index)
        if (CellHandle const& attached = cell.attached->cells[index])
            drawAttachedCell(graphics, *attached, cell.attached->rects[index], area);
}
