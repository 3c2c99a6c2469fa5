#include "Notebook/Clipboard/ClipboardPictures.h"

#include "Boxes/Inspection/PageFile.h"
#include "Notebook/Clipboard/CellSheet.h"

static std::string drawAs(std::string_view ending, CellSheet const& sheet)
{
    if (sheet.page.isEmpty())
        return {};
    return DrawPage(ending, sheet.page, [&](NGraphics& graphics) { sheet.draw(graphics); });
}

std::string DrawClipboard(Clipboard const& clipboard, std::string_view ending)
{
    return drawAs(ending, CellSheet(clipboard.cells()));
}

std::string DrawCellContent(cellRecord& cell, std::string_view ending)
{
    return drawAs(ending, CellSheet(cell));
}
