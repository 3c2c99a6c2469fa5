#include "Cells/Layout/AttachedCells.h"

#include "Cells/CellOperations.h"
#include "Cells/InlinePlacement.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellHeader.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Layout/CellLengths.h"
#include "Drawing/Graphics.h"
#include "Drawing/LegibleText.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/ParseExpr.h"
#include "Files/ReadCell.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/Transform2D.h"
#include "Notebook/Notebook.h"
#include "Options/Font.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Synaptor/Handles.h"

namespace {

using Side = AttachedCells::Place;

// None for a place without a cell.
ExprObject const* valueFor(CellStyle const* style, Side place)
{
    if (place == AttachedCells::Dingbat)
        return GetCellStyleExpr(style, StyleOption::CellDingbat);
    ExprObject const* const labels = GetCellStyleExpr(style, StyleOption::CellFrameLabels);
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
CellOwner readAttachedCell(Cell& cell, ExprObject const* value, Side place)
{
    const SYLinkHandle link(SYLoopbackOpen(ExprLinkEnvironment()));
    if (!link || !value->putToLink(link.get()))
        return nullptr;
    CellOwner attached = ReadCellFromExpression(link.get(), cell.notebook());
    if (!attached)
        return nullptr;
    if (!attached->styleName)
        attached->styleName = InternText(place == AttachedCells::Dingbat ? "CellDingbat" : "FrameLabel");
    attached->setOwnStyle(SetCellStyleBool(attached->ownStyle(), StyleOption::Selectable, false));
    attached->parentCell = &cell;
    attached->inlinePlacement = std::make_unique<InlinePlacement>();
    return attached;
}

// What the cell says about its text holds for the labels too. These stand on the notebook's ground, where a
// colour that was chosen for the cell's own could be lost.
CellStyle* styleAround(Cell const& cell)
{
    CellStyle* const style = cell.style();
    if (!CellHasOwnBackground(cell))
        return CellStyleWithNothingSet(style);
    Font const* const page = cell.notebook().style()->font;
    RGBColor ground;
    GetFontBackground(page, ground);
    Font* const font = SetFontBackground(style->font, page->background);
    return CellStyleWithNothingSet(
        CellStyleWithFont(style, IsSeenOn(font->color, ground) ? font : SetFontColor(font, page->color)));
}

void layOut(Cell& attached, Cell const& cell)
{
    InlinePlacement& host = *attached.inlinePlacement;
    CellStyle* const style = styleAround(cell);
    if (std::exchange(host.style, style) != style)
        attached.forgetStyle();
    const FixCoord width = CellPageWidth(cell);
    if (std::exchange(host.formatWidth, width) != width || cell.formatsAnew)
        attached.laidOutGeneration = 0;
    attached.formatsAnew |= cell.formatsAnew;
    LayoutCell(attached);
}

FixCoord baselineOf(Cell const& cell)
{
    return cell.frame.content.top + cell.measures.baseline;
}

Point cornerOf(Cell const& cell, Side place)
{
    Cell const& attached = *cell.attached->cells[place];
    const FixCoord width = attached.measures.width, height = attached.measures.height;
    const Rect frame = cell.frame.border;
    const Rect margins = ScaledSides(cell.style(), StyleOption::CellFrameLabelMargins);
    const auto besideFrame = [&](FixCoord left) -> Point {
        return {left, IsCellAlignedAtBaseline(attached) ? baselineOf(cell) - baselineOf(attached)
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

void drawAttachedCell(Graphics& graphics, Cell& attached, Rect const& place, Rect area)
{
    if (!IntersectRects(area, place, area))
        return;
    OffsetRect(area, -place.left, -place.top);
    graphics.gsave();
    graphics.concatTransform(
        Transform2D(1, 0, 0, 1, FixCoordToPoints(place.left), FixCoordToPoints(place.top)));
    DrawContentOfCell(graphics, attached, area);
    graphics.grestore();
}

}

void UpdateAttachedCells(Cell& cell)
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
        if (CellOwner const& attached = cell.attached->cells[place])
            layOut(*attached, cell);
    }
}

void PlaceAttachedCells(Cell& cell)
{
    if (!cell.attached)
        return;
    for (int index = 0; index < AttachedCells::Count; ++index) {
        CellOwner const& attached = cell.attached->cells[index];
        if (!attached)
            continue;
        const Point corner = attached->inlinePlacement->place = cornerOf(cell, Side(index));
        cell.attached->rects[index] = {corner.x, corner.y, corner.x + attached->measures.width,
                                       corner.y + attached->measures.height};
    }
}

Cell* CellAttachedAt(Cell const& cell, Point point)
{
    if (!cell.attached || CellIsClosed(cell))
        return nullptr;
    for (int index = 0; index < AttachedCells::Count; ++index)
        if (cell.attached->cells[index] && cell.attached->rects[index].contains(point))
            return cell.attached->cells[index].get();
    return nullptr;
}

void DrawAttachedCells(Graphics& graphics, Cell const& cell, Rect const& area)
{
    if (!cell.attached || CellIsClosed(cell))
        return;
    for (int index = 0; index < AttachedCells::Count; ++index)
        if (CellOwner const& attached = cell.attached->cells[index])
            drawAttachedCell(graphics, *attached, cell.attached->rects[index], area);
}
