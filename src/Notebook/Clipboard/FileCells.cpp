#include "Notebook/Clipboard/FileCells.h"

#include "Files/FileKinds.h"
#include "Files/NotebookFile.h"
#include "Files/Opening/ReadForUser.h"
#include "Files/TrustedPlaces.h"

#include <filesystem>

bool HoldsCells(std::string_view path)
{
    return !std::filesystem::path(path).extension().empty() && CanOpenFormat(FileFormatFromName(path));
}

bool TakeCellsOfFiles(std::vector<std::string> const& paths, Clipboard& clipboard)
{
    std::vector<LiveOwner<Notebook>> files;
    std::vector<Cell*> cells;
    for (std::string const& path : paths) {
        files.push_back(LiveOwner<Notebook>::make());
        if (ReadForUser(*files.back(), path))
            for (Cell& cell : files.back()->cells)
                cells.push_back(&cell);
    }
    clipboard.setCells(cells);
    clipboard.notebook().origin = ContentOrigin::ofUser();
    // All are as trusted as the least of them. What the program makes of pictures and other documents is its
    // own, and stands in no file.
    for (LiveOwner<Notebook> const& file : files)
        if (IsFromElsewhere(*file) && FileOfNotebook(*file))
            clipboard.notebook().origin = file->origin;
    return !cells.empty();
}
