#include "Notebook/Clipboard/ClipboardPictures.h"

#include "Drawing/PageFile.h"
#include "Export/CellSheet.h"

static std::string drawAs(FileFormat format, CellSheet const& sheet)
{
    if (sheet.page.isEmpty())
        return {};
    return DrawPage(format, sheet.page, [&](NGraphics& graphics) { sheet.draw(graphics); });
}

std::string DrawClipboard(Clipboard const& clipboard, FileFormat format)
{
    return drawAs(format, CellSheet(clipboard.cells()));
}

std::string DrawCellContent(cellRecord& cell, FileFormat format)
{
    return drawAs(format, CellSheet(cell));
}
