#include "Files/LinkedPictures.h"

#include "Drawing/PostScript/DrawingLinks.h"
#include "Files/FileText.h"

#include <optional>

namespace {

bool isBelow(std::filesystem::path const& name)
{
    return name.is_relative() && !name.empty() && *name.begin() != "..";
}

// Nothing where the name, or what stands at it, leads out of the folder.
std::optional<std::string> readInFolder(std::filesystem::path const& folder,
                                        std::filesystem::path const& name)
{
    std::error_code error;
    const std::filesystem::path top = std::filesystem::canonical(folder, error);
    const std::filesystem::path file =
        error || !isBelow(name) ? std::filesystem::path() : std::filesystem::canonical(top / name, error);
    if (error || !isBelow(file.lexically_relative(top)) || !std::filesystem::is_regular_file(file, error))
        return std::nullopt;
    FileText read = ReadFileText(file);
    return read.error == 0 ? std::optional(std::move(read.text)) : std::nullopt;
}

}

LinkedPictures ReadLinkedPictures(std::string_view drawing, std::filesystem::path const& folder)
{
    LinkedPictures linked;
    for (std::string const& link : LinkedPicturesOf(drawing)) {
        const std::filesystem::path name = std::filesystem::path(link).lexically_normal();
        if (std::optional<std::string> picture = readInFolder(folder, name))
            linked.files.emplace(name, std::move(*picture));
        else
            linked.isWhole = false;
    }
    return linked;
}
