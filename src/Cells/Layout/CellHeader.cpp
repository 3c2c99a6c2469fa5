#include "Cells/Layout/CellHeader.h"

#include "Cells/InlineHost.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellLengths.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Drawing/Fonts/TextDrawing.h"
#include "Drawing/GFX.h"
#include "Notebook/Notebook.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Values/OptionStyles.h"
#include "Synaptor/LinkText.h"
#include "Text/VXRec.h"

namespace {

enum class LabelPositioning
{
    Automatic = 1,
    Left,
    Above
};

bool showsLabel(cellRecord const& cell)
{
    return !cell.isInline() && !cell.label.empty() && cell.isOn(CellStyleCommand::ShowCellLabel);
}

FixCoord dingbatWidth(cellRecord const& cell)
{
    cellRecord const* const dingbat =
        cell.attached ? cell.attached->cells[AttachedCells::Dingbat].get() : nullptr;
    return dingbat ? dingbat->measures.width : 0;
}

FixCoord labelWidth(cellRecord const& cell)
{
    return GetWidthOfString(CellLabelStyle(cell.notebook())->font, cell.label);
}

VXRec headerLine(cellRecord const& cell, std::u16string text)
{
    sCellStyle* const style = CellLabelStyle(cell.notebook());
    VXRec line(std::move(text), {nullptr, style});
    TextSettings settings = GetTextSettings(style);
    settings.width = ComputeCellFormatWidth(cell);
    line.setSettings(settings);
    return line;
}

}

sCellStyle* CellLabelStyle(Notebook& notebook)
{
    sCellStyle* const style = GetNamedCellStyle({.place = notebook, .name = "CellLabel", .inherit = true});
    return style ? style : notebook.style();
}

bool CellLabelIsAtLeft(cellRecord const& cell)
{
    switch (LabelPositioning(GetCellStyleInt(cell.style(), CellStyleCommand::CellLabelPositioning))) {
    case LabelPositioning::Left:
        return true;
    case LabelPositioning::Above:
        return false;
    default:
        return cell.label.empty() || dingbatWidth(cell) + labelWidth(cell) <
                                         ScaledSides(cell.style(), CellStyleCommand::CellMargins).left;
    }
}

FixCoord CellLabelWidth(cellRecord const& cell)
{
    return showsLabel(cell) && CellLabelIsAtLeft(cell) ? labelWidth(cell) + FixCoordsPerPoint : 0;
}

FixCoord CellMarginLabelWidth(cellRecord const& cell)
{
    return dingbatWidth(cell) + CellLabelWidth(cell);
}

std::u16string CellHeaderLineText(cellRecord const& cell)
{
    std::u16string text;
    if (cell.isInline())
        return text;
    if (showsLabel(cell) && !CellLabelIsAtLeft(cell))
        text = cell.label;
    if (cell.tags.empty() || !cell.isOn(CellStyleCommand::ShowCellTags))
        return text;
    std::u16string_view separator = text.empty() ? u"" : u"   ";
    for (std::string const& tag : cell.tags) {
        text += separator;
        text += DecodeLinkText(tag);
        separator = u", ";
    }
    return text;
}

FixCoord CellHeaderLineHeight(cellRecord const& cell)
{
    std::u16string text = CellHeaderLineText(cell);
    if (text.empty())
        return 0;
    const FixCoord height = headerLine(cell, std::move(text)).height() +
                            ScaledSides(cell.style(), CellStyleCommand::CellLabelMargins).bottom;
    return NoteFontUsesIntegerLineHeights(cell.style()->font)
               ? (height + FixCoordsPerPoint - 1) / FixCoordsPerPoint * FixCoordsPerPoint
               : height;
}

void CellDrawHeaderLine(NGraphics& graphics, cellRecord const& cell, NRect const& area)
{
    const NRect rect = cell.frame.header;
    NRect visible;
    if (!SectNRect(rect, area, visible))
        return;
    GFXFillBackgroundRect(graphics, rect, CellLabelStyle(cell.notebook())->font->background,
                          cell.notebook().windowFrame());
    headerLine(cell, CellHeaderLineText(cell)).draw(graphics, {rect.left, rect.top}, visible);
}
