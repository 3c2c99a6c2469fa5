#include "Notebook/Clipboard/MovedReferences.h"

#include "Cells/CellContent.h"
#include "Files/NamedFiles.h"
#include "Files/Opening/ReferencedFiles.h"
#include "Files/StoredText.h"
#include "Files/WriteCell.h"

namespace {

void readAnew(cellRecord& cell, std::string text)
{
    const std::size_t length = text.size();
    cell.stored = {FERef<StoredText>::make(std::move(text)), 0, length};
    cell.storedContent = {};
    cell.content = nullptr;
    cell.forgetStyle();
}

}

bool TakeWithFilesSeenFrom(std::string const& folder, Clipboard const& copied, Clipboard& moved)
{
    Notebook const& source = copied.notebook();
    if (NamesFilesAsSeenFrom(source, folder))
        return false;
    moved.setCopyOf(copied);
    bool isChanged = false;
    for (cellRecord& cell : moved.cells()) {
        std::string renamed =
            cell.textForm ? std::string()
                          : NameFilesFrom(folder, WriteCellText(cell),
                                          [&source](auto const& name) { return FileMeantBy(source, name); });
        if (renamed.empty())
            continue;
        readAnew(cell, std::move(renamed));
        isChanged = true;
    }
    return isChanged;
}
