#include "Cells/Layout/CellHeader.h"

#include "Cells/InlinePlacement.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellLengths.h"
#include "Drawing/DrawingCalls.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Drawing/Fonts/TextDrawing.h"
#include "Notebook/Notebook.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Values/OptionStyles.h"
#include "Synaptor/LinkText.h"
#include "Text/StyledText.h"

namespace {

bool showsLabel(Cell const& cell)
{
    return !cell.isInline() && !cell.label.empty() && cell.isOn(StyleOption::ShowCellLabel);
}

FixCoord dingbatWidth(Cell const& cell)
{
    Cell const* const dingbat = cell.attached ? cell.attached->cells[AttachedCells::Dingbat].get() : nullptr;
    return dingbat ? dingbat->measures.width : 0;
}

FixCoord labelWidth(Cell const& cell)
{
    return GetWidthOfString(CellLabelStyle(cell.notebook())->font, cell.label);
}

StyledText headerLine(Cell const& cell, std::u16string text)
{
    CellStyle* const style = CellLabelStyle(cell.notebook());
    StyledText line(std::move(text), {nullptr, style});
    TextSettings settings = GetTextSettings(style);
    settings.width = ComputeCellFormatWidth(cell);
    line.setSettings(settings);
    return line;
}

}

CellStyle* CellLabelStyle(Notebook& notebook)
{
    CellStyle* const style = GetNamedCellStyle({.place = notebook, .name = "CellLabel", .inherit = true});
    return style ? style : notebook.style();
}

bool CellLabelIsAtLeft(Cell const& cell)
{
    switch (GetCellStyleKeyword<CellLabelPositioning>(cell.style(), StyleOption::CellLabelPositioning)) {
    case CellLabelPositioning::Left:
        return true;
    case CellLabelPositioning::Above:
        return false;
    default:
        return cell.label.empty() || dingbatWidth(cell) + labelWidth(cell) <
                                         ScaledSides(cell.style(), StyleOption::CellMargins).left;
    }
}

FixCoord CellLabelWidth(Cell const& cell)
{
    return showsLabel(cell) && CellLabelIsAtLeft(cell) ? labelWidth(cell) + FixCoordsPerPoint : 0;
}

FixCoord CellMarginLabelWidth(Cell const& cell)
{
    return dingbatWidth(cell) + CellLabelWidth(cell);
}

std::u16string CellHeaderLineText(Cell const& cell)
{
    std::u16string text;
    if (cell.isInline())
        return text;
    if (showsLabel(cell) && !CellLabelIsAtLeft(cell))
        text = cell.label;
    if (cell.tags.empty() || !cell.isOn(StyleOption::ShowCellTags))
        return text;
    std::u16string_view separator = text.empty() ? u"" : u"   ";
    for (std::string const& tag : cell.tags) {
        text += separator;
        text += DecodeLinkText(tag);
        separator = u", ";
    }
    return text;
}

FixCoord CellHeaderLineHeight(Cell const& cell)
{
    std::u16string text = CellHeaderLineText(cell);
    if (text.empty())
        return 0;
    const FixCoord height = headerLine(cell, std::move(text)).height() +
                            ScaledSides(cell.style(), StyleOption::CellLabelMargins).bottom;
    return FontUsesIntegerLineHeights(cell.style()->font)
               ? (height + FixCoordsPerPoint - 1) / FixCoordsPerPoint * FixCoordsPerPoint
               : height;
}

void DrawCellHeaderLine(Graphics& graphics, Cell const& cell, Rect const& area)
{
    const Rect rect = cell.frame.header;
    Rect visible;
    if (!IntersectRects(rect, area, visible))
        return;
    PaintBackgroundRect(graphics, rect, CellLabelStyle(cell.notebook())->font->background,
                        cell.notebook().windowFrame());
    headerLine(cell, CellHeaderLineText(cell)).draw(graphics, {rect.left, rect.top}, visible);
}
