#include "Notebook/Clipboard/FileCells.h"

#include "Cells/Pictures/PictureContent.h"
#include "Files/FileTypes.h"
#include "Files/ReadNotebook.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/TextResourceNames.h"
#include "Images/ImageFiles.h"

#include <algorithm>
#include <cerrno>
#include <filesystem>
#include <optional>

namespace {

constexpr struct
{
    std::string_view type;
    ImageFormat format;
} Pictures[] = {
    {"PNG", ImageFormat::PNG},
    {"GIF", ImageFormat::GIF},
    {"JPEG", ImageFormat::JPEG},
    {"TIFF", ImageFormat::TIFF},
};

std::optional<ImageFormat> pictureFormat(std::string_view path)
{
    const std::string_view type = FileTypeFromName(path);
    for (auto const& [name, format] : Pictures)
        if (type == name)
            return format;
    return std::nullopt;
}

bool readPicture(Notebook& notebook, std::string const& path, ImageFormat format)
{
    CellHandle cell = MakePictureCell(ImportBitmapFromFile(path.c_str(), format), notebook);
    if (cell)
        notebook.cells.insertBehind(std::move(cell));
    else
        ReportError(TextResource::cannotOpenFile, std::filesystem::path(path).filename().string(), errno);
    return !notebook.cells.isEmpty();
}

}

bool IsPictureFile(std::string_view path)
{
    return pictureFormat(path).has_value();
}

bool HoldsCells(std::string_view path)
{
    constexpr std::string_view documents[] = {"Notebook", "Package", "Text"};
    const bool isNamed = !std::filesystem::path(path).extension().empty();
    return isNamed && (IsPictureFile(path) || std::ranges::count(documents, FileTypeFromName(path)) > 0);
}

bool TakeCellsOfFiles(std::vector<std::string> const& paths, Clipboard& clipboard)
{
    std::vector<LiveOwner<Notebook>> files;
    std::vector<cellRecord*> cells;
    for (std::string const& path : paths) {
        files.push_back(LiveOwner<Notebook>::make());
        const std::optional<ImageFormat> picture = pictureFormat(path);
        if (picture ? readPicture(*files.back(), path, *picture) : ReadNoteFile(*files.back(), path))
            for (cellRecord& cell : files.back()->cells)
                cells.push_back(&cell);
    }
    clipboard.setCells(cells);
    return !cells.empty();
}
