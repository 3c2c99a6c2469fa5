#include "Notebook/Clipboard/MovedReferences.h"

#include "Files/NamedFiles.h"
#include "Files/Opening/ReferencedFiles.h"
#include "Files/WriteCell.h"
#include "Notebook/CopyNotebook.h"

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
        SetTextOfCopy(cell, std::move(renamed));
        isChanged = true;
    }
    return isChanged;
}
