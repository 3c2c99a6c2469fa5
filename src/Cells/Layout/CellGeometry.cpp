#include "Cells/Layout/CellGeometry.h"

#include "Cells/InlineHost.h"
#include "Cells/Layout/CellHeader.h"
#include "Cells/Layout/CellLengths.h"
#include "Cells/Layout/PageWidths.h"
#include "Drawing/Fonts/FontMetrics.h"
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

FixCoord elementSpacing(cellRecord const& cell, CellStyleCommand option)
{
    return GetCellStyleInt(cell.style(), option);
}

// The room for brackets is kept as long as any group around the cell shows one.
bool keepsBracketRoom(cellRecord const& cell)
{
    for (cellRecord const* at = &cell; at; at = at->parentCell)
        if (CellShowsBracket(*at))
            return true;
    return false;
}

// An empty section, or a closed group: what follows comes closer.
bool endsInClosedStrip(cellRecord const& cell)
{
    constexpr int sectionGrouping = 3;
    if (CellIsGroupHead(cell))
        return CellGroupState(cell) == GroupState::Closed;
    return GetCellStyleGrouping(cell.style(), CellStyleCommand::CellGroupingRules).kind == sectionGrouping;
}

// The cell before it that stands in the same group, or heads one beside it.
cellRecord const* previousSibling(cellRecord const& cell)
{
    cellRecord const* at = cell.node.previous;
    while (at && at->parentCell && !CellIsInGroupOf(*at->parentCell, cell))
        at = at->parentCell;
    return at;
}

bool showsOpener(cellRecord const& cell, CellSurroundings const& around)
{
    return around.isHead && cell.isOn(CellStyleCommand::ShowGroupOpener);
}

// What stands at the left of the frame: sign, label, group opener.
FixCoord marginColumn(cellRecord const& cell, CellSurroundings const& around)
{
    FixCoord width = CellMarginLabelWidth(cell);
    if (showsOpener(cell, around) && !cell.isOn(CellStyleCommand::GroupOpenerInsideFrame))
        width += GroupOpenerWidth;
    if (width == 0)
        return 0;
    return width + ScaledSides(cell.style(), CellStyleCommand::CellFrameLabelMargins).left +
           ScaledLength(cell.style(), LabelRoom);
}

NRect frameLabelSides(cellRecord const& cell)
{
    if (!cell.attached)
        return EmptyRect;
    const NRect margins = ScaledSides(cell.style(), CellStyleCommand::CellFrameLabelMargins);
    const auto room = [&](AttachedCells::Place place, FixCoord CellMeasures::*size, FixCoord margin) {
        cellRecord const* const label = cell.attached->cells[place].get();
        return label ? label->measures.*size + margin : 0;
    };
    return {room(AttachedCells::LeftLabel, &CellMeasures::width, margins.left),
            room(AttachedCells::TopLabel, &CellMeasures::height, margins.top),
            room(AttachedCells::RightLabel, &CellMeasures::width, margins.right),
            room(AttachedCells::BottomLabel, &CellMeasures::height, margins.bottom)};
}

// Fonts made of pixels stand on whole ones.
NRect onWholePoints(cellRecord const& cell, NRect const& rect)
{
    if (NoteFontTypeIsOne(cell.style()->font))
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

// Readers of paper close and open nothing.
static bool isOnBarePaper(cellRecord const& cell)
{
    NotebookDisplay const* const display = cell.notebook().display;
    return display && display->isPaper() &&
           !cell.notebook().isOn(CellStyleCommand::PrintingOptionsPrintCellBrackets);
}

bool CellShowsBracket(cellRecord const& cell)
{
    NotebookDisplay const* const display = cell.notebook().display;
    if (display && display->isPaper())
        return !isOnBarePaper(cell);
    return cell.type == CellType::StyleData || cell.isOn(CellStyleCommand::ShowCellBracket);
}

// What a definition says of other cells does not close it.
bool CellIsClosed(cellRecord const& cell)
{
    return cell.isNative && !cell.isInline() && cell.type != CellType::StyleData &&
           !cell.isOn(CellStyleCommand::CellOpen);
}

bool CellShowsClosedGroup(cellRecord const& cell)
{
    return !cell.isInline() && CellGroupState(cell) == GroupState::Closed &&
           cell.isOn(CellStyleCommand::ShowClosedCellArea) && !isOnBarePaper(cell);
}

bool CellHasOwnBackground(cellRecord const& cell)
{
    RGBColor own, around;
    if (!GetNoteFontBackground(cell.style()->font, own))
        return false;
    GetNoteFontBackground(cell.notebook().style()->font, around);
    return !(own == around);
}

bool CellBaselineIsBaseline(cellRecord const& cell)
{
    if (GetCellStyleInt(cell.ownStyle(), CellStyleCommand::CellBaseline) !=
        int(CellBaselineKeyword::Baseline))
        return false;
    if (CellStyleSetsOption(cell.ownStyle(), CellStyleCommand::CellBaseline))
        return true;
    sCellStyle const* const named =
        cell.styleName ? GetNamedCellStyle({cell.notebook(), cell.styleName}) : nullptr;
    return named && CellStyleSetsOption(named, CellStyleCommand::CellBaseline);
}

NRect CellBounds(cellRecord const& cell)
{
    return {0, 0, cell.isInline() ? cell.measures.width : cell.notebook().cellAreaWidth(),
            cell.measures.height};
}

CellSurroundings SurroundingsOf(cellRecord const& cell)
{
    if (cell.isInline())
        return {};
    CellSurroundings around;
    around.depth = CellGroupDepth(cell);
    around.isHead = CellIsGroupHead(cell);
    around.hasBrackets = keepsBracketRoom(cell);
    cellRecord const* const previous = previousSibling(cell);
    around.followsClosed = previous && endsInClosedStrip(*previous);
    if (around.isHead && CellShowsClosedGroup(cell)) {
        CellList const& cells = cell.notebook().cells;
        around.hidden = cells.indexOf(LastCellOfGroup(const_cast<cellRecord&>(cell))) - cells.indexOf(cell);
    }
    return around;
}

CellSides::CellSides(cellRecord const& cell, CellSurroundings const& around)
    : margins(EmptyRect), labels(frameLabelSides(cell)),
      lines(ScaledSides(cell.style(), CellStyleCommand::CellFrame))
{
    sCellStyle const* const style = cell.style();
    const NRect beside = ScaledSides(style, CellStyleCommand::CellFrameMargins);
    const bool hasAllSides = !cell.isInline() && CellHasOwnBackground(cell);
    const auto side = [&](FixCoord line, FixCoord margin) { return hasAllSides || line ? line + margin : 0; };
    frame = {side(lines.left, beside.left), side(lines.top, beside.top), side(lines.right, beside.right),
             side(lines.bottom, beside.bottom)};
    if (cell.isInline())
        return;

    const NPoint bracketMargins = GetCellStylePoint(style, CellStyleCommand::CellBracketOptionsMargins);
    const NPoint levelWidths = GetCellStylePoint(style, CellStyleCommand::CellBracketOptionsWidths);
    indent = bracketMargins.x + (around.depth - around.isHead) * levelWidths.x;
    // So that the cells of most notebooks end at one edge, however many groups are around each.
    constexpr int usualDepth = 4;
    if (around.hasBrackets) {
        spare = std::max(usualDepth - around.depth, 0) * levelWidths.y;
        brackets = bracketMargins.y + (around.depth + 1) * levelWidths.y + BracketRoom + spare;
    }

    const FixCoord toStrip = elementSpacing(cell, CellStyleCommand::CellElementSpacingsClosedGroupTopMargin);
    margins = ScaledSides(style, CellStyleCommand::CellMargins);
    margins.left = std::max(margins.left + indent, marginColumn(cell, around));
    if (around.followsClosed)
        margins.top = std::min(margins.top, toStrip);
    if (CellShowsClosedGroup(cell))
        margins.bottom = toStrip;
}

FixCoord ComputeCellFormatWidth(cellRecord const& cell)
{
    return ComputeCellFormatWidth(cell, CellSides(cell));
}

FixCoord ComputeCellFormatWidth(cellRecord const& cell, CellSides const& sides)
{
    const FixCoord page = CellPageWidth(cell);
    if (page >= UnboundedWidth)
        return UnboundedWidth;
    const NRect around = sides.sum();
    FixCoord width = page - around.left - around.right;
    if (cell.isInline())
        return std::max(width - ScaledLength(cell.style(), OnePoint), OnePoint);
    const bool isAsWideAsWindow =
        GetCellStyleInt(cell.style(), CellStyleCommand::PageWidth) == int(PageWidthKeyword::WindowWidth);
    if (isAsWideAsWindow || cell.notebook().isOn(CellStyleCommand::PrintingOptionsPrintCellBrackets))
        width -= sides.brackets;
    return std::max(width, OnePoint);
}

namespace {

NRect placeOfContent(cellRecord const& cell, CellSides const& sides, FixCoord room)
{
    CellMeasures const& measures = cell.measures;
    if (CellIsClosed(cell))
        return {0, measures.height / 2, 0, measures.height / 2};
    const NRect around = sides.sum();
    const FixCoord left = around.left, top = around.top + (cell.isInline() ? 0 : measures.headerHeight);
    FixCoord width = measures.contentWidth;
    if (!cell.isInline())
        if (width = ComputeCellFormatWidth(cell, sides); width == UnboundedWidth)
            width = std::max(measures.contentWidth, room - left);
    NRect content = onWholePoints(cell, {left, top, left + width, top + measures.contentHeight});
    if (!cell.isInline())
        centerOnFrameLabels(cell, content, sides.margins.top);
    return content;
}

NRect grown(NRect const& rect, NRect const& sides)
{
    return {rect.left - sides.left, rect.top - sides.top, rect.right + sides.right,
            rect.bottom + sides.bottom};
}

// The more cells are hidden, the wider it is.
NRect placeOfGroupIcon(cellRecord const& cell, CellSides const& sides, int hidden, FixCoord right)
{
    const FixCoord bottom = cell.measures.height - sides.margins.bottom;
    const FixCoord top = bottom -
                         elementSpacing(cell, CellStyleCommand::CellElementSpacingsGroupIconBottomMargin) +
                         elementSpacing(cell, CellStyleCommand::CellElementSpacingsGroupIconTopMargin);
    return {right - BracketRoom - std::min(hidden * OnePoint, right), top, right, bottom};
}

// On the line of the cell's first text; the opener stands left of the label, or of the content.
void placeInMargin(cellRecord const& cell, CellFrame& frame)
{
    constexpr FixCoord openerSide = 11 * OnePoint, gap = 3 * OnePoint;
    const FixCoord beside = ScaledSides(cell.style(), CellStyleCommand::CellFrameLabelMargins).left;
    const FixCoord baseline = frame.content.top + cell.measures.baseline;
    if (const FixCoord width = CellLabelWidth(cell); width > 0 && !CellIsClosed(cell)) {
        const FixCoord right = frame.labelled.left - beside;
        sNoteFont* const font = CellLabelStyle(cell.notebook())->font;
        frame.label = {right - width, baseline - GetNoteFontAscent(font), right,
                       baseline + GetNoteFontDescent(font)};
    }
    if (!showsOpener(cell, cell.surroundings))
        return;
    const FixCoord label = CellMarginLabelWidth(cell);
    const FixCoord right = (cell.isOn(CellStyleCommand::GroupOpenerInsideFrame)
                                ? frame.content.left
                                : frame.labelled.left - (label ? label + beside : 0)) -
                           gap;
    const FixCoord bottom = baseline + OnePoint;
    if (right >= openerSide)
        frame.opener = {right - openerSide, bottom - openerSide, right, bottom};
}

}

CellFrame PlaceInCell(cellRecord const& cell, CellSides const& sides)
{
    const NRect bounds = CellBounds(cell), margins = sides.margins;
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
            hidesCells ? elementSpacing(cell, CellStyleCommand::CellElementSpacingsGroupIconBottomMargin) : 0;
        frame.border = {0, margins.top, frame.brackets, bounds.bottom - margins.bottom - icon};
        frame.labelled = frame.border;
    }
    placeInMargin(cell, frame);
    if (hidesCells)
        frame.groupIcon = placeOfGroupIcon(cell, sides, cell.surroundings.hidden, frame.brackets);
    if (CellShowsBracket(cell)) {
        const FixCoord left = frame.brackets + BracketRoom + sides.spare;
        const FixCoord width = GetCellStylePoint(cell.style(), CellStyleCommand::CellBracketOptionsWidths).y;
        frame.bracket = {left, margins.top, left + width - 3 * OnePoint,
                         bounds.bottom - margins.bottom - OnePoint};
    }
    if (cell.measures.headerHeight > 0) {
        const NRect beside = ScaledSides(cell.style(), CellStyleCommand::CellLabelMargins);
        const FixCoord left = beside.left + sides.indent;
        frame.header = {left, margins.top, std::max(frame.brackets, left + OnePoint),
                        margins.top + cell.measures.headerHeight - beside.bottom};
    }
    return frame;
}
