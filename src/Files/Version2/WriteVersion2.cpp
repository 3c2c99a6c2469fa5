#include "Files/Version2/WriteVersion2.h"

#include "Cells/CellOperations.h"
#include "Files/TextEncodings.h"
#include "Files/Version2/ReadVersion2.h"
#include "Notebook/CellGroups.h"
#include "Notebook/CellList.h"

namespace {

constexpr char Beginning[] =
    "(*^\n::[\n\tfrontEndVersion = \"Macintosh Quorvelline Notebook Front End Version 2.2\";]\n";

std::string headerOf(cellRecord const& cell)
{
    std::string header = ":[font = " + CurrentStyleNameToVersion2(cell.styleName ? cell.styleName : "Text");
    if (cell.type == CellType::PostScript)
        header += "; PostScript";
    if (CellIsGroupHead(cell))
        header += "; startGroup";
    // Of every group whose last cell it is.
    for (cellRecord* head = CellIsGroupHead(cell) ? nullptr : cell.parentCell;
         head && &LastCellOfGroup(*head) == &cell; head = head->parentCell)
        header += "; endGroup";
    return header + "]\n";
}

// A line that looks like the header of a cell begins with a blank.
std::string contentOf(cellRecord& cell)
{
    std::string text = "\n" + SpelledInEncoding(TextOfCell(cell, TextUse::Input), "ASCII");
    for (const std::string_view mark : {"\n:[", "\n::[", "\n;["})
        for (std::size_t at = 0; (at = text.find(mark, at)) != text.npos;)
            text.insert(at + 1, " ");
    return text.substr(1);
}

}

std::string WriteVersion2(CellList const& cells)
{
    std::string text = Beginning;
    for (cellRecord& cell : cells)
        text += headerOf(cell) + contentOf(cell) + "\n";
    return text + "^*)\n";
}
