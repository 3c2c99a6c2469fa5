#include "Notebook/Clipboard/FileCells.h"

#include "Boxes/EvaluationServices.h"
#include "Files/FileTypes.h"
#include "Files/ReadNotebook.h"

#include <filesystem>

bool HoldsCells(std::string_view path)
{
    return !std::filesystem::path(path).extension().empty() && CanOpenFormat(FileTypeFromName(path));
}

bool TakeCellsOfFiles(std::vector<std::string> const& paths, Clipboard& clipboard)
{
    std::vector<LiveOwner<Notebook>> files;
    std::vector<cellRecord*> cells;
    for (std::string const& path : paths) {
        files.push_back(LiveOwner<Notebook>::make());
        if (ReadNoteFile(*files.back(), path))
            for (cellRecord& cell : files.back()->cells)
                cells.push_back(&cell);
    }
    clipboard.setCells(cells);
    // All are as trusted as the least of them.
    for (LiveOwner<Notebook> const& file : files)
        if (!GetEvaluationServices().isTrusted(*file))
            clipboard.notebook().origin = file->origin;
    return !cells.empty();
}
