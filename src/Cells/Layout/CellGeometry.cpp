#include "Cells/Layout/CellGeometry.h"

#include "Cells/InlineHost.h"
#include "Cells/Layout/CellHeader.h"
#include "Cells/Layout/CellLengths.h"
#include "Cells/Layout/PageWidths.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Notebook.h"
#include "Options/NoteFont.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Values/OptionStyles.h"

#include <algorithm>

namespace {

constexpr FixCoord OnePoint = FixCoordsPerPoint;
constexpr FixCoord BracketRoom = 2 * OnePoint;
constexpr FixCoord LabelRoom = 2 * OnePoint; // between the label in the margin and the content
constexpr FixCoord GroupOpenerWidth = 15 * OnePoint;

bool isOn(cellRecord const& cell, CellStyleCommand option)
{
    return GetCellStyleBool(cell.effectiveStyle, option);
}

FixCoord elementSpacing(cellRecord const& cell, CellStyleCommand option)
{
    return GetCellStyleInt(cell.effectiveStyle, option);
}

NRect cellMargins(cellRecord const& cell)
{
    return cell.isInline() ? EmptyRect : ScaledSides(cell.effectiveStyle, CellStyleCommand::CellMargins);
}

// The room for brackets is kept as long as any group around the cell shows one.
bool keepsBracketRoom(cellRecord const& cell)
{
    if (cell.isInline())
        return false;
    if (cell.type == CellType::StyleData)
        return true;
    for (cellRecord const* at = &cell; at; at = at->parentCell)
        if (isOn(*at, CellStyleCommand::ShowCellBracket))
            return true;
    return false;
}

// An empty section, or a closed group: what follows comes closer.
bool endsInClosedStrip(cellRecord const& cell)
{
    constexpr int sectionGrouping = 3;
    if (CellIsGroupHead(cell))
        return CellGroupState(cell) == GroupState::Closed;
    return GetCellStyleGrouping(cell.effectiveStyle, CellStyleCommand::CellGroupingRules).kind ==
           sectionGrouping;
}

// The cell before it that stands in the same group, or heads one beside it.
cellRecord const* previousSibling(cellRecord const& cell)
{
    cellRecord const* at = cell.node.previous;
    while (at && at->parentCell && !CellIsInGroupOf(*at->parentCell, cell))
        at = at->parentCell;
    return at;
}

// What stands at the left of the frame: sign, label, group opener.
FixCoord marginColumn(cellRecord const& cell)
{
    FixCoord width = CellMarginLabelWidth(cell);
    if (isOn(cell, CellStyleCommand::ShowGroupOpener) && CellIsGroupHead(cell) &&
        !isOn(cell, CellStyleCommand::GroupOpenerInsideFrame))
        width += GroupOpenerWidth;
    if (width == 0)
        return 0;
    return width + ScaledSides(cell.effectiveStyle, CellStyleCommand::CellFrameLabelMargins).left +
           ScaledLength(cell.effectiveStyle, LabelRoom);
}

// To the left label of the frame, or to the frame.
FixCoord leftMargin(cellRecord const& cell)
{
    return cell.isInline() ? 0 : std::max(cellMargins(cell).left + CellLeftIndent(cell), marginColumn(cell));
}

// Fonts made of pixels stand on whole ones.
NRect onWholePoints(cellRecord const& cell, NRect const& rect)
{
    if (NoteFontTypeIsOne(cell.effectiveStyle->font))
        return rect;
    const auto down = [](FixCoord value) { return value & ~(OnePoint - 1); };
    return {down(rect.left), down(rect.top), down(rect.right + OnePoint - 1),
            down(rect.bottom + OnePoint - 1)};
}

// Content lower than a label at its side stands in the middle of it.
void centerOnFrameLabels(cellRecord const& cell, NRect& content, FixCoord top)
{
    if (!cell.attached)
        return;
    for (const auto place : {AttachedCells::LeftLabel, AttachedCells::RightLabel}) {
        cellRecord const* const label = cell.attached->cells[place].get();
        if (!label || CellBaselineIsBaseline(*label))
            continue;
        const FixCoord down = label->measures.height / 2 - content.height() / 2 - (content.top - top);
        if (down > 0)
            OffsetNRect(content, 0, down);
    }
}

}

NRect ScaledSides(sCellStyle const* style, CellStyleCommand option)
{
    NRect sides = GetCellStyleRect(style, option);
    for (FixCoord* const side : {&sides.left, &sides.top, &sides.right, &sides.bottom})
        *side = ScaledLength(style, ResolveLengthKeyword(*side));
    return sides;
}

bool CellIsClosed(cellRecord const& cell)
{
    return cell.isNative && !cell.isInline() && !isOn(cell, CellStyleCommand::CellOpen);
}

bool CellShowsClosedGroup(cellRecord const& cell)
{
    return !cell.isInline() && CellGroupState(cell) == GroupState::Closed &&
           isOn(cell, CellStyleCommand::ShowClosedCellArea);
}

bool CellHasOwnBackground(cellRecord const& cell)
{
    RGBColor own, around;
    if (!GetNoteFontBackground(cell.effectiveStyle->font, own))
        return false;
    GetNoteFontBackground(cell.notebook().resolvedStyle()->font, around);
    return !(own == around);
}

bool CellBaselineIsBaseline(cellRecord const& cell)
{
    if (GetCellStyleInt(cell.cellStyle, CellStyleCommand::CellBaseline) != int(CellBaselineKeyword::Baseline))
        return false;
    if (CellStyleSetsOption(cell.cellStyle, CellStyleCommand::CellBaseline))
        return true;
    NamedStyleRequest request;
    request.notebook = &cell.notebook();
    request.name = cell.styleName;
    sCellStyle const* const named = cell.styleName ? GetNamedCellStyle(request) : nullptr;
    return named && CellStyleSetsOption(named, CellStyleCommand::CellBaseline);
}

FixCoord CellTopInset(cellRecord const& cell)
{
    const FixCoord margin = cellMargins(cell).top;
    cellRecord const* const previous = cell.isInline() ? nullptr : previousSibling(cell);
    if (!previous || !endsInClosedStrip(*previous))
        return margin;
    return std::min(margin, elementSpacing(cell, CellStyleCommand::CellElementSpacingsClosedGroupTopMargin));
}

FixCoord CellBottomInset(cellRecord const& cell)
{
    return CellShowsClosedGroup(cell)
               ? elementSpacing(cell, CellStyleCommand::CellElementSpacingsClosedGroupTopMargin)
               : cellMargins(cell).bottom;
}

FixCoord CellLeftIndent(cellRecord const& cell)
{
    if (cell.isInline())
        return 0;
    const FixCoord margin =
        GetCellStylePoint(cell.effectiveStyle, CellStyleCommand::CellBracketOptionsMargins).x;
    const FixCoord width =
        GetCellStylePoint(cell.effectiveStyle, CellStyleCommand::CellBracketOptionsWidths).x;
    return width == 0 ? margin : margin + (CellGroupDepth(cell) - CellIsGroupHead(cell)) * width;
}

FixCoord CellBracketAreaWidth(cellRecord const& cell)
{
    if (!keepsBracketRoom(cell))
        return 0;
    const FixCoord margin =
        GetCellStylePoint(cell.effectiveStyle, CellStyleCommand::CellBracketOptionsMargins).y;
    const FixCoord width =
        GetCellStylePoint(cell.effectiveStyle, CellStyleCommand::CellBracketOptionsWidths).y;
    return margin + (CellGroupDepth(cell) + 1) * width + BracketRoom;
}

NRect CellFrameInsets(cellRecord const& cell)
{
    sCellStyle const* const style = cell.effectiveStyle;
    const NRect frame = ScaledSides(style, CellStyleCommand::CellFrame);
    const NRect margins = ScaledSides(style, CellStyleCommand::CellFrameMargins);
    const bool hasAllSides = !cell.isInline() && CellHasOwnBackground(cell);
    const auto side = [&](FixCoord line, FixCoord margin) { return hasAllSides || line ? line + margin : 0; };
    return {side(frame.left, margins.left), side(frame.top, margins.top), side(frame.right, margins.right),
            side(frame.bottom, margins.bottom)};
}

NRect CellFrameLabelInsets(cellRecord const& cell)
{
    if (!cell.attached)
        return EmptyRect;
    const NRect margins = ScaledSides(cell.effectiveStyle, CellStyleCommand::CellFrameLabelMargins);
    const auto room = [&](AttachedCells::Place place, FixCoord CellMeasures::*size, FixCoord margin) {
        cellRecord const* const label = cell.attached->cells[place].get();
        return label ? label->measures.*size + margin : 0;
    };
    return {room(AttachedCells::LeftLabel, &CellMeasures::width, margins.left),
            room(AttachedCells::TopLabel, &CellMeasures::height, margins.top),
            room(AttachedCells::RightLabel, &CellMeasures::width, margins.right),
            room(AttachedCells::BottomLabel, &CellMeasures::height, margins.bottom)};
}

NRect CellBounds(cellRecord const& cell)
{
    return {0, 0, cell.isInline() ? cell.measures.width : cell.notebook().cellAreaWidth(),
            cell.measures.height};
}

NRect CellInnerRect(cellRecord const& cell)
{
    NRect rect = CellBounds(cell);
    if (cell.isInline())
        return rect;
    rect.right -= CellBracketAreaWidth(cell);
    rect.left += CellLeftIndent(cell);
    rect.top += CellTopInset(cell) + cell.measures.headerHeight;
    rect.bottom -= CellBottomInset(cell);
    if (CellShowsClosedGroup(cell))
        rect.bottom -= elementSpacing(cell, CellStyleCommand::CellElementSpacingsGroupIconBottomMargin);
    return rect;
}

FixCoord CellRightInset(cellRecord const& cell)
{
    return CellFrameInsets(cell).right + CellFrameLabelInsets(cell).right + cellMargins(cell).right +
           CellBracketAreaWidth(cell);
}

FixCoord ComputeCellFormatWidth(cellRecord const& cell)
{
    const FixCoord page = CellPageWidth(cell);
    if (page >= UnboundedWidth)
        return UnboundedWidth;
    const NRect frame = CellFrameInsets(cell);
    FixCoord width = page - frame.left - frame.right;
    if (cell.isInline())
        return std::max(width - ScaledLength(cell.effectiveStyle, OnePoint), OnePoint);
    const NRect labels = CellFrameLabelInsets(cell);
    width -= leftMargin(cell) + cellMargins(cell).right + labels.left + labels.right;
    const bool isAsWideAsWindow = GetCellStyleInt(cell.effectiveStyle, CellStyleCommand::PageWidth) ==
                                  int(PageWidthKeyword::WindowWidth);
    if (isAsWideAsWindow ||
        GetCellStyleBool(cell.notebook().resolvedStyle(), CellStyleCommand::PrintingOptionsPrintCellBrackets))
        width -= CellBracketAreaWidth(cell);
    return std::max(width, OnePoint);
}

NRect CellContentBounds(cellRecord const& cell)
{
    const NRect frame = CellFrameInsets(cell);
    CellMeasures const& measures = cell.measures;
    if (cell.isInline())
        return onWholePoints(cell, {frame.left, frame.top, frame.left + measures.contentWidth,
                                    frame.top + measures.contentHeight});
    if (CellIsClosed(cell))
        return {0, measures.height / 2, 0, measures.height / 2};
    const NRect labels = CellFrameLabelInsets(cell);
    const FixCoord left = leftMargin(cell) + labels.left + frame.left;
    const FixCoord top = CellTopInset(cell) + measures.headerHeight + labels.top + frame.top;
    FixCoord width = ComputeCellFormatWidth(cell);
    if (width == UnboundedWidth)
        width = std::max(measures.contentWidth, CellBounds(cell).right - CellBracketAreaWidth(cell) - left);
    NRect content = onWholePoints(cell, {left, top, left + width, top + measures.contentHeight});
    centerOnFrameLabels(cell, content, CellTopInset(cell));
    return content;
}

NRect CellFrameRect(cellRecord const& cell)
{
    if (CellIsClosed(cell)) {
        NRect inner = CellInnerRect(cell);
        inner.left = 0;
        return inner;
    }
    const NRect frame = CellFrameInsets(cell), content = CellContentBounds(cell);
    return {content.left - frame.left, content.top - frame.top, content.right + frame.right,
            content.bottom + frame.bottom};
}

NRect CellBracketRect(cellRecord const& cell)
{
    if (cell.isInline() ||
        (cell.type != CellType::StyleData && !isOn(cell, CellStyleCommand::ShowCellBracket)))
        return EmptyRect;
    const FixCoord left = CellBounds(cell).right - CellBracketAreaWidth(cell) + BracketRoom;
    const FixCoord width =
        GetCellStylePoint(cell.effectiveStyle, CellStyleCommand::CellBracketOptionsWidths).y;
    return {left, CellTopInset(cell), left + width - 3 * OnePoint,
            cell.measures.height - CellBottomInset(cell) - OnePoint};
}

// The more cells are hidden, the wider it is.
NRect CellGroupIconRect(cellRecord const& cell)
{
    if (!CellShowsClosedGroup(cell))
        return EmptyRect;
    CellList const& cells = cell.notebook().cells;
    const int hidden = cells.indexOf(LastCellOfGroup(const_cast<cellRecord&>(cell))) - cells.indexOf(cell);
    const NRect bounds = CellBounds(cell);
    const FixCoord right = bounds.right - CellBracketAreaWidth(cell);
    const FixCoord bottom = bounds.bottom - CellBottomInset(cell);
    const FixCoord top = bottom -
                         elementSpacing(cell, CellStyleCommand::CellElementSpacingsGroupIconBottomMargin) +
                         elementSpacing(cell, CellStyleCommand::CellElementSpacingsGroupIconTopMargin);
    return {right - BracketRoom - std::min(hidden * OnePoint, right), top, right, bottom};
}

NRect CellLabelRect(cellRecord const& cell)
{
    if (cell.measures.headerHeight == 0)
        return EmptyRect;
    const NRect margins = ScaledSides(cell.effectiveStyle, CellStyleCommand::CellLabelMargins);
    const FixCoord left = margins.left + CellLeftIndent(cell), top = CellTopInset(cell);
    return {left, top, std::max(CellBounds(cell).right - CellBracketAreaWidth(cell), left + OnePoint),
            top + cell.measures.headerHeight - margins.bottom};
}
