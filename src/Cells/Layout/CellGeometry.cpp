#include "Cells/Layout/CellGeometry.h"

#include "Cells/InlineHost.h"
#include "Cells/Layout/CellLengths.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Notebook.h"

#include <algorithm>

namespace {

constexpr FixCoord LeastWidth = FixCoordsPerPoint;
constexpr FixCoord BracketRoom = 2 * FixCoordsPerPoint;

NPoint bracketPair(cellRecord const& cell, CellStyleCommand option)
{
    return GetCellStylePoint(cell.effectiveStyle, option);
}

bool showsBracket(cellRecord const& cell)
{
    return !cell.isInline() && GetCellStyleBool(cell.effectiveStyle, CellStyleCommand::ShowCellBracket);
}

// The cells among boxes and texts have none.
NRect cellMargins(cellRecord const& cell)
{
    return cell.isInline() ? EmptyRect : ScaledSides(cell.effectiveStyle, CellStyleCommand::CellMargins);
}

// Frame and frame margin of each side that has a frame.
NRect frameInsets(cellRecord const& cell)
{
    sCellStyle const* const style = cell.effectiveStyle;
    const NRect frame = ScaledSides(style, CellStyleCommand::CellFrame);
    const NRect margins = ScaledSides(style, CellStyleCommand::CellFrameMargins);
    const auto side = [](FixCoord line, FixCoord margin) { return line ? line + margin : 0; };
    return {side(frame.left, margins.left), side(frame.top, margins.top), side(frame.right, margins.right),
            side(frame.bottom, margins.bottom)};
}

FixCoord pageWidth(cellRecord const& cell)
{
    if (cell.isInline())
        return cell.inlineHost->formatWidth;
    constexpr FixCoord windowWidth = -9998, infinity = -10000, paperWidth = -9999;
    constexpr FixCoord usualPaper = 504 * FixCoordsPerPoint;
    const FixCoord width = GetCellStyleInt(cell.effectiveStyle, CellStyleCommand::PageWidth);
    switch (width) {
    case infinity:
        return UnboundedWidth;
    case paperWidth:
        return ScaledLength(cell.effectiveStyle, usualPaper);
    case windowWidth:
        return cell.notebook().cellAreaWidth();
    default:
        return width < 0 ? cell.notebook().cellAreaWidth() : ScaledLength(cell.effectiveStyle, width);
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

FixCoord CellTopInset(cellRecord const& cell)
{
    return cellMargins(cell).top;
}

FixCoord CellBottomInset(cellRecord const& cell)
{
    return cellMargins(cell).bottom;
}

FixCoord CellLeftIndent(cellRecord const& cell)
{
    if (cell.isInline())
        return 0;
    const FixCoord margin = bracketPair(cell, CellStyleCommand::CellBracketOptionsMargins).x;
    const FixCoord width = bracketPair(cell, CellStyleCommand::CellBracketOptionsWidths).x;
    return width == 0 ? margin : margin + (CellGroupDepth(cell) - CellIsGroupHead(cell)) * width;
}

FixCoord CellBracketAreaWidth(cellRecord const& cell)
{
    return bracketPair(cell, CellStyleCommand::CellBracketOptionsMargins).y +
           (CellGroupDepth(cell) + 1) * bracketPair(cell, CellStyleCommand::CellBracketOptionsWidths).y +
           BracketRoom;
}

NRect CellBounds(cellRecord const& cell)
{
    return {0, 0, cell.isInline() ? cell.measures.width : cell.notebook().cellAreaWidth(),
            cell.measures.height};
}

FixCoord ComputeCellFormatWidth(cellRecord const& cell)
{
    const FixCoord page = pageWidth(cell);
    if (page == UnboundedWidth)
        return page;
    const NRect margins = cellMargins(cell);
    const NRect frame = frameInsets(cell);
    const FixCoord taken = margins.left + margins.right + frame.left + frame.right + CellLeftIndent(cell) +
                           (showsBracket(cell) ? CellBracketAreaWidth(cell) : 0);
    return std::max(page - taken, LeastWidth);
}

NRect CellContentBounds(cellRecord const& cell)
{
    const NRect margins = cellMargins(cell);
    const NRect frame = frameInsets(cell);
    const FixCoord left = margins.left + CellLeftIndent(cell) + frame.left;
    const FixCoord top = CellTopInset(cell) + cell.measures.headerHeight + frame.top;
    const FixCoord shown = cell.isInline()
                               ? cell.measures.contentWidth
                               : std::max(cell.measures.contentWidth, cell.notebook().cellAreaWidth());
    const FixCoord width = std::min(ComputeCellFormatWidth(cell), shown);
    return {left, top, left + width, top + cell.measures.contentHeight};
}

NRect CellFrameRect(cellRecord const& cell)
{
    const NRect frame = frameInsets(cell), content = CellContentBounds(cell);
    return {content.left - frame.left, content.top - frame.top, content.right + frame.right,
            content.bottom + frame.bottom};
}

NRect CellBracketRect(cellRecord const& cell)
{
    if (!showsBracket(cell))
        return EmptyRect;
    const FixCoord left = CellBounds(cell).right - CellBracketAreaWidth(cell) + BracketRoom;
    const FixCoord width = bracketPair(cell, CellStyleCommand::CellBracketOptionsWidths).y;
    return {left, CellTopInset(cell), left + width - 3 * FixCoordsPerPoint,
            cell.measures.height - CellBottomInset(cell) - FixCoordsPerPoint};
}
