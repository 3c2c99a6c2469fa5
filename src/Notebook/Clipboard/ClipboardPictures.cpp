#include "Notebook/Clipboard/ClipboardPictures.h"

#include "Boxes/Inspection/PageFile.h"
#include "Cells/CellOperations.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellLayout.h"
#include "Drawing/NGraphics.h"
#include "Drawing/Port.h"
#include "Foundation/Transform2D.h"

#include <algorithm>

namespace {

struct PlacedCell
{
    cellRecord* cell;
    NPoint corner;
};

struct Sheet
{
    std::vector<PlacedCell> cells;
    NRect page = EmptyRect;
};

Sheet sheetOf(cellRecord& cell)
{
    LayoutCell(cell);
    const NRect content = CellContentBounds(cell);
    return {{{&cell, {-content.left, -content.top}}},
            {0, 0, cell.measures.contentWidth, cell.measures.contentHeight}};
}

Sheet layOut(CellList const& cells)
{
    if (cells.size() == 1)
        return sheetOf(*cells.first());
    Sheet sheet;
    for (cellRecord& cell : cells) {
        LayoutCell(cell);
        const NRect content = CellContentBounds(cell);
        sheet.cells.push_back({&cell, {0, sheet.page.bottom}});
        sheet.page.right = std::max(sheet.page.right, content.left + cell.measures.contentWidth);
        sheet.page.bottom += cell.measures.height;
    }
    return sheet;
}

void draw(NGraphics& graphics, Sheet const& sheet)
{
    const PortScope port(graphics);
    for (auto const& [cell, corner] : sheet.cells) {
        graphics.gsave();
        Transform2D placement;
        placement.translate(FixCoordToPoints(corner.x), FixCoordToPoints(corner.y));
        graphics.concatTransform(placement);
        CellDraw(*cell, CellContentBounds(*cell));
        graphics.grestore();
    }
}

std::string drawAs(std::string_view ending, Sheet const& sheet)
{
    if (sheet.page.isEmpty())
        return {};
    return DrawPage(ending, sheet.page, [&](NGraphics& graphics) { draw(graphics, sheet); });
}

}

std::string DrawClipboard(Clipboard const& clipboard, std::string_view ending)
{
    return drawAs(ending, layOut(clipboard.cells()));
}

std::string DrawCellContent(cellRecord& cell, std::string_view ending)
{
    return drawAs(ending, sheetOf(cell));
}
