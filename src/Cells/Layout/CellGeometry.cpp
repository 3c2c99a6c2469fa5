#include "Cells/Layout/CellGeometry.h"

#include "Cells/InlinePlacement.h"
#include "Cells/Layout/CellHeader.h"
#include "Cells/Layout/CellLengths.h"
#include "Cells/Layout/PageWidths.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Notebook.h"
#include "Options/Font.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Values/OptionStyles.h"

#include <algorithm>

namespace {

constexpr FixCoord OnePoint = FixCoordsPerPoint;
constexpr FixCoord BracketRoom = 2 * OnePoint;
constexpr FixCoord LabelRoom = 2 * OnePoint; // between the label in the margin and the content
constexpr FixCoord GroupOpenerWidth = 15 * OnePoint;

FixCoord elementSpacing(Cell const& cell, StyleOption option)
{
    return GetCellStyleInt(cell.style(), option);
}

// The room for brackets is kept as long as any group around the cell shows one.
bool keepsBracketRoom(Cell const& cell)
{
    for (Cell const* at = &cell; at; at = at->parentCell)
        if (CellShowsBracket(*at))
            return true;
    return false;
}

// An empty section, or a closed group: what follows comes closer.
bool endsInClosedStrip(Cell const& cell)
{
    if (CellIsGroupHead(cell))
        return CellGroupState(cell) == GroupState::Closed;
    return GetCellStyleGrouping(cell.style(), StyleOption::CellGroupingRules).rule ==
           GroupingRule::SectionGrouping;
}

// The cell before it that stands in the same group, or heads one beside it.
Cell const* previousSibling(Cell const& cell)
{
    Cell const* at = cell.node().previous;
    while (at && at->parentCell && !CellIsInGroupOf(*at->parentCell, cell))
        at = at->parentCell;
    return at;
}

bool showsOpener(Cell const& cell, CellSurroundings const& around)
{
    return around.isHead && cell.isOn(StyleOption::ShowGroupOpener);
}

// What stands at the left of the frame: sign, label, group opener.
FixCoord marginColumn(Cell const& cell, CellSurroundings const& around)
{
    FixCoord width = CellMarginLabelWidth(cell);
    if (showsOpener(cell, around) && !cell.isOn(StyleOption::GroupOpenerInsideFrame))
        width += GroupOpenerWidth;
    if (width == 0)
        return 0;
    return width + ScaledSides(cell.style(), StyleOption::CellFrameLabelMargins).left +
           ScaledLength(cell.style(), LabelRoom);
}

Rect frameLabelSides(Cell const& cell)
{
    if (!cell.attached)
        return EmptyRect;
    const Rect margins = ScaledSides(cell.style(), StyleOption::CellFrameLabelMargins);
    const auto room = [&](AttachedCells::Place place, FixCoord CellMeasures::*size, FixCoord margin) {
        Cell const* const label = cell.attached->cells[place].get();
        return label ? label->measures.*size + margin : 0;
    };
    return {room(AttachedCells::LeftLabel, &CellMeasures::width, margins.left),
            room(AttachedCells::TopLabel, &CellMeasures::height, margins.top),
            room(AttachedCells::RightLabel, &CellMeasures::width, margins.right),
            room(AttachedCells::BottomLabel, &CellMeasures::height, margins.bottom)};
}

// Fonts made of pixels stand on whole ones.
Rect onWholePoints(Cell const& cell, Rect const& rect)
{
    if (IsOutlineFont(cell.style()->font))
        return rect;
    const auto down = [](FixCoord value) { return value & ~(OnePoint - 1); };
    return {down(rect.left), down(rect.top), down(rect.right + OnePoint - 1),
            down(rect.bottom + OnePoint - 1)};
}

// Content lower than a label at its side stands in the middle of it.
void centerOnFrameLabels(Cell const& cell, Rect& content, FixCoord top)
{
    if (!cell.attached)
        return;
    for (const auto place : {AttachedCells::LeftLabel, AttachedCells::RightLabel}) {
        Cell const* const label = cell.attached->cells[place].get();
        if (!label || IsCellAlignedAtBaseline(*label))
            continue;
        const FixCoord down = label->measures.height / 2 - content.height() / 2 - (content.top - top);
        if (down > 0)
            OffsetRect(content, 0, down);
    }
}

}

Rect ScaledSides(CellStyle const* style, StyleOption option)
{
    Rect sides = GetCellStyleRect(style, option);
    for (FixCoord* const side : {&sides.left, &sides.top, &sides.right, &sides.bottom})
        *side = ScaledLength(style, ResolveLengthKeyword(*side));
    return sides;
}

// Readers of paper close and open nothing.
static bool isOnBarePaper(Cell const& cell)
{
    NotebookDisplay const* const display = cell.notebook().display;
    return display && display->isPaper() &&
           !cell.notebook().isOn(StyleOption::PrintingOptionsPrintCellBrackets);
}

bool CellShowsBracket(Cell const& cell)
{
    NotebookDisplay const* const display = cell.notebook().display;
    if (display && display->isPaper())
        return !isOnBarePaper(cell);
    return cell.type == CellType::StyleData || cell.isOn(StyleOption::ShowCellBracket);
}

// What a definition says of other cells does not close it.
bool CellIsClosed(Cell const& cell)
{
    return cell.isNative && !cell.isInline() && cell.type != CellType::StyleData &&
           !cell.isOn(StyleOption::CellOpen);
}

bool CellShowsClosedGroup(Cell const& cell)
{
    return !cell.isInline() && CellGroupState(cell) == GroupState::Closed &&
           cell.isOn(StyleOption::ShowClosedCellArea) && !isOnBarePaper(cell);
}

bool CellHasOwnBackground(Cell const& cell)
{
    RGBColor own, around;
    if (!GetFontBackground(cell.style()->font, own))
        return false;
    GetFontBackground(cell.notebook().style()->font, around);
    return !(own == around);
}

bool IsCellAlignedAtBaseline(Cell const& cell)
{
    if (GetCellStyleInt(cell.ownStyle(), StyleOption::CellBaseline) != CellBaseline::Baseline)
        return false;
    if (CellStyleSetsOption(cell.ownStyle(), StyleOption::CellBaseline))
        return true;
    CellStyle const* const named =
        cell.styleName ? GetNamedCellStyle({cell.notebook(), cell.styleName}) : nullptr;
    return named && CellStyleSetsOption(named, StyleOption::CellBaseline);
}

Rect CellBounds(Cell const& cell)
{
    return {0, 0, cell.isInline() ? cell.measures.width : cell.notebook().cellAreaWidth(),
            cell.measures.height};
}

CellSurroundings SurroundingsOf(Cell const& cell)
{
    if (cell.isInline())
        return {};
    CellSurroundings around;
    around.depth = CellGroupDepth(cell);
    around.isHead = CellIsGroupHead(cell);
    around.hasBrackets = keepsBracketRoom(cell);
    Cell const* const previous = previousSibling(cell);
    around.followsClosed = previous && endsInClosedStrip(*previous);
    if (around.isHead && CellShowsClosedGroup(cell)) {
        CellList const& cells = cell.notebook().cells;
        around.hidden = cells.indexOf(LastCellOfGroup(const_cast<Cell&>(cell))) - cells.indexOf(cell);
    }
    return around;
}

CellSides::CellSides(Cell const& cell, CellSurroundings const& around)
    : margins(EmptyRect), labels(frameLabelSides(cell)),
      lines(ScaledSides(cell.style(), StyleOption::CellFrame))
{
    CellStyle const* const style = cell.style();
    const Rect beside = ScaledSides(style, StyleOption::CellFrameMargins);
    const bool hasAllSides = !cell.isInline() && CellHasOwnBackground(cell);
    const auto side = [&](FixCoord line, FixCoord margin) { return hasAllSides || line ? line + margin : 0; };
    frame = {side(lines.left, beside.left), side(lines.top, beside.top), side(lines.right, beside.right),
             side(lines.bottom, beside.bottom)};
    if (cell.isInline())
        return;

    const Point bracketMargins = GetCellStylePoint(style, StyleOption::CellBracketOptionsMargins);
    const Point levelWidths = GetCellStylePoint(style, StyleOption::CellBracketOptionsWidths);
    indent = bracketMargins.x + (around.depth - around.isHead) * levelWidths.x;
    // So that the cells of most notebooks end at one edge, however many groups are around each.
    constexpr int usualDepth = 4;
    if (around.hasBrackets) {
        spare = std::max(usualDepth - around.depth, 0) * levelWidths.y;
        brackets = bracketMargins.y + (around.depth + 1) * levelWidths.y + BracketRoom + spare;
    }

    const FixCoord toStrip = elementSpacing(cell, StyleOption::CellElementSpacingsClosedGroupTopMargin);
    margins = ScaledSides(style, StyleOption::CellMargins);
    margins.left = std::max(margins.left + indent, marginColumn(cell, around));
    if (around.followsClosed)
        margins.top = std::min(margins.top, toStrip);
    if (CellShowsClosedGroup(cell))
        margins.bottom = toStrip;
}

FixCoord ComputeCellFormatWidth(Cell const& cell)
{
    return ComputeCellFormatWidth(cell, CellSides(cell));
}

FixCoord ComputeCellFormatWidth(Cell const& cell, CellSides const& sides)
{
    const FixCoord page = CellPageWidth(cell);
    if (page >= UnboundedWidth)
        return UnboundedWidth;
    const Rect around = sides.sum();
    FixCoord width = page - around.left - around.right;
    if (cell.isInline())
        return std::max(width - ScaledLength(cell.style(), OnePoint), OnePoint);
    const bool isAsWideAsWindow =
        GetCellStyleInt(cell.style(), StyleOption::PageWidth) == PageWidth::WindowWidth;
    if (isAsWideAsWindow || cell.notebook().isOn(StyleOption::PrintingOptionsPrintCellBrackets))
        width -= sides.brackets;
    return std::max(width, OnePoint);
}

namespace {

Rect placeOfContent(Cell const& cell, CellSides const& sides, FixCoord room)
{
    CellMeasures const& measures = cell.measures;
    if (CellIsClosed(cell))
        return {0, measures.height / 2, 0, measures.height / 2};
    const Rect around = sides.sum();
    const FixCoord left = around.left, top = around.top + (cell.isInline() ? 0 : measures.headerHeight);
    FixCoord width = measures.contentWidth;
    if (!cell.isInline())
        if (width = ComputeCellFormatWidth(cell, sides); width == UnboundedWidth)
            width = std::max(measures.contentWidth, room - left);
    Rect content = onWholePoints(cell, {left, top, left + width, top + measures.contentHeight});
    if (!cell.isInline())
        centerOnFrameLabels(cell, content, sides.margins.top);
    return content;
}

Rect grown(Rect const& rect, Rect const& sides)
{
    return {rect.left - sides.left, rect.top - sides.top, rect.right + sides.right,
            rect.bottom + sides.bottom};
}

// The more cells are hidden, the wider it is.
Rect placeOfGroupIcon(Cell const& cell, CellSides const& sides, int hidden, FixCoord right)
{
    const FixCoord bottom = cell.measures.height - sides.margins.bottom;
    const FixCoord top = bottom -
                         elementSpacing(cell, StyleOption::CellElementSpacingsGroupIconBottomMargin) +
                         elementSpacing(cell, StyleOption::CellElementSpacingsGroupIconTopMargin);
    return {right - BracketRoom - std::min(hidden * OnePoint, right), top, right, bottom};
}

// On the line of the cell's first text; the opener stands left of the label, or of the content.
void placeInMargin(Cell const& cell, CellFrame& frame)
{
    constexpr FixCoord openerSide = 11 * OnePoint, gap = 3 * OnePoint;
    const FixCoord beside = ScaledSides(cell.style(), StyleOption::CellFrameLabelMargins).left;
    const FixCoord baseline = frame.content.top + cell.measures.baseline;
    if (const FixCoord width = CellLabelWidth(cell); width > 0 && !CellIsClosed(cell)) {
        const FixCoord right = frame.labelled.left - beside;
        Font* const font = CellLabelStyle(cell.notebook())->font;
        frame.label = {right - width, baseline - GetFontAscent(font), right, baseline + GetFontDescent(font)};
    }
    if (!showsOpener(cell, cell.surroundings))
        return;
    const FixCoord label = CellMarginLabelWidth(cell);
    const FixCoord right = (cell.isOn(StyleOption::GroupOpenerInsideFrame)
                                ? frame.content.left
                                : frame.labelled.left - (label ? label + beside : 0)) -
                           gap;
    const FixCoord bottom = baseline + OnePoint;
    if (right >= openerSide)
        frame.opener = {right - openerSide, bottom - openerSide, right, bottom};
}

}

CellFrame PlaceInCell(Cell const& cell, CellSides const& sides)
{
    const Rect bounds = CellBounds(cell), margins = sides.margins;
    CellFrame frame;
    frame.brackets = bounds.right - sides.brackets;
    frame.lines = sides.lines;
    frame.content = placeOfContent(cell, sides, frame.brackets);
    frame.border = frame.labelled = grown(frame.content, sides.frame);
    if (cell.isInline())
        return frame;
    frame.labelled = grown(frame.border, sides.labels);
    const bool hidesCells = CellShowsClosedGroup(cell);
    if (CellIsClosed(cell)) {
        const FixCoord icon =
            hidesCells ? elementSpacing(cell, StyleOption::CellElementSpacingsGroupIconBottomMargin) : 0;
        frame.border = {0, margins.top, frame.brackets, bounds.bottom - margins.bottom - icon};
        frame.labelled = frame.border;
    }
    placeInMargin(cell, frame);
    if (hidesCells)
        frame.groupIcon = placeOfGroupIcon(cell, sides, cell.surroundings.hidden, frame.brackets);
    if (CellShowsBracket(cell)) {
        const FixCoord left = frame.brackets + BracketRoom + sides.spare;
        const FixCoord width = GetCellStylePoint(cell.style(), StyleOption::CellBracketOptionsWidths).y;
        frame.bracket = {left, margins.top, left + width - 3 * OnePoint,
                         bounds.bottom - margins.bottom - OnePoint};
    }
    if (cell.measures.headerHeight > 0) {
        const Rect beside = ScaledSides(cell.style(), StyleOption::CellLabelMargins);
        const FixCoord left = beside.left + sides.indent;
        frame.header = {left, margins.top, std::max(frame.brackets, left + OnePoint),
                        margins.top + cell.measures.headerHeight - beside.bottom};
    }
    return frame;
}
