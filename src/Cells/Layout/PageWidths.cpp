#include "Cells/Layout/PageWidths.h"

#include "Cells/CellContent.h"
#include "Cells/InlinePlacement.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellHeader.h"
#include "Cells/Layout/CellLengths.h"
#include "Cells/Layout/PageGeometry.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Notebook/Notebook.h"
#include "Options/CommandNumbers.h"
#include "Options/KeywordTypes.h"
#include "Options/Values/OptionStyles.h"

#include <algorithm>

namespace {

// Windows that follow their content give lines no end.
bool hasWindowOfContentWidth(Notebook& notebook)
{
    if (notebook.display && notebook.display->isPaper())
        return false;
    const FixCoord width = GetCellStylePoint(notebook.style(), StyleOption::WindowSize).x;
    return width == OptionCode::FitSize || width == OptionCode::AllSize;
}

bool setsMagnification(CellStyle const* style)
{
    return style && CellStyleSetsOption(style, CommandOrOption::Magnification);
}

// Rather than the notebook.
bool hasOwnMagnification(Cell const& cell)
{
    const auto named = [&](char const* name) {
        return name ? GetNamedCellStyle({cell.notebook(), name}) : nullptr;
    };
    return setsMagnification(cell.ownStyle()) || setsMagnification(named(cell.styleName)) ||
           (cell.content && setsMagnification(named(cell.content->formatName())));
}

// As it shows at the cell's magnification when the print has another one.
FixCoord paperWidth(Cell const& cell)
{
    Notebook& notebook = cell.notebook();
    if (notebook.display && notebook.display->isPaper())
        return notebook.cellAreaWidth();
    const FixCoord paper = PrintablePaperWidth(notebook.style());
    if (hasOwnMagnification(cell))
        return paper;
    return ScaledLength(cell.style(), BoundedFixCoord(std::int64_t(paper / PrintingScale(notebook.style()))));
}

FixCoord inlinePageWidth(Cell const& cell)
{
    const FixCoord asked = GetCellStylePoint(cell.style(), StyleOption::CellSize).x;
    if (asked != AutomaticLength)
        return ScaledLength(cell.style(), asked);
    const FixCoord place = cell.inlinePlacement->formatWidth;
    return cell.parentCell ? std::min(place, CellPageWidth(*cell.parentCell)) : place;
}

}

FixCoord PrintablePaperWidth(CellStyle const* notebookStyle)
{
    return PrintableSize(notebookStyle).x;
}

FixCoord CellPageWidth(Cell const& cell)
{
    if (cell.isInline())
        return inlinePageWidth(cell);
    const FixCoord width = GetCellStyleInt(cell.style(), StyleOption::PageWidth);
    switch (PageWidth(width)) {
    case PageWidth::Infinity:
        return UnboundedWidth;
    case PageWidth::PaperWidth:
        return paperWidth(cell);
    case PageWidth::WindowWidth:
    case PageWidth::Automatic:
        break;
    default:
        if (width >= 0)
            return ScaledLength(cell.style(), width);
    }
    return hasWindowOfContentWidth(cell.notebook()) ? UnboundedWidth : cell.notebook().cellAreaWidth();
}

FixCoord CellWindowTextWidth(Cell const& cell)
{
    const FixCoord margin = ScaledSides(cell.style(), StyleOption::CellMargins).left;
    const CellSides sides(cell);
    return std::max(CellBounds(cell).right - sides.brackets - sides.indent - margin, FixCoordsPerPoint);
}

FixCoord CellOutputFormPageWidth(Cell const& cell)
{
    const bool isForPaper =
        GetCellStyleInt(cell.style(), StyleOption::PrivateEvaluationOptionsOutputFormPageWidth) ==
        PageWidth::PaperWidth;
    const FixCoord width = isForPaper ? ComputeCellFormatWidth(cell) : CellWindowTextWidth(cell);
    return FixCoord(width / GetFontMagnificationRatio(cell.style()->font));
}

Point MostPictureSize(Cell const& cell)
{
    Notebook& notebook = cell.notebook();
    if (!notebook.display || !notebook.display->isPaper())
        return {UnboundedWidth, UnboundedWidth};
    Cell const* outer = &cell;
    while (outer->isInline() && outer->parentCell)
        outer = outer->parentCell;
    constexpr int linesBeside = 4; // what introduces it, and a caption
    const Rect sides = CellSides(*outer).sum();
    const FixCoord around = sides.top + sides.bottom + CellHeaderLineHeight(*outer) +
                            linesBeside * GetFontLineHeight(notebook.style()->font);
    const bool hasPagesBeside = notebook.isOn(StyleOption::PrintingOptionsPrintMultipleHorizontalPages);
    return {hasPagesBeside ? UnboundedWidth : ComputeCellFormatWidth(*outer),
            std::max(PageTextSize(notebook.style()).y - around, FixCoordsPerPoint)};
}
