#include "Resources/ResourceFiles.h"

#include "Resources/FileNameTokens.h"
#include "Resources/SystemQueries.h"

#include <functional>

namespace {

// Hears of each match; false ends the search.
using Visitor = std::function<bool(std::string path)>;

bool visitDirectory(std::string const& directory, ResourceFileSearch const& search, Visitor const& visit)
{
    if (!search.name.empty()) {
        std::string path = AppendPathComponent(directory, search.name);
        return !FileExistsAndReadable(path) || visit(std::move(path));
    }
    const auto listing = ListDirectory(directory, {.extension = search.extension});
    for (std::string const& path : listing.value_or(std::vector<std::string>()))
        if (!visit(path))
            return false;
    return true;
}

bool visitVariants(std::string const& directory, std::size_t firstVariant, ResourceFileSearch const& search,
                   Visitor const& visit)
{
    for (std::size_t i = firstVariant; i < search.variants.size(); ++i) {
        if (search.variants[i].empty())
            continue;
        const std::string variant = AppendPathComponent(directory, search.variants[i]);
        if (IsDirectoryPath(variant) && !visitVariants(variant, i + 1, search, visit))
            return false;
    }
    return visitDirectory(directory, search, visit);
}

bool leavesItsDirectory(std::string_view name)
{
    for (std::size_t at = 0; at < name.size();) {
        const std::size_t end = std::min(name.find('/', at), name.size());
        if (name.substr(at, end - at) == "..")
            return true;
        at = end + 1;
    }
    return false;
}

void visitMatches(std::vector<std::string> const& directories, ResourceFileSearch const& search,
                  Visitor const& visit)
{
    if (leavesItsDirectory(search.name))
        return;
    for (std::string const& directory : ExpandFileNameTokens(directories))
        if (!visitVariants(directory, 0, search, visit))
            return;
}

}

std::vector<std::string> FindResourceFiles(std::vector<std::string> const& directories,
                                           ResourceFileSearch const& search)
{
    std::vector<std::string> found;
    visitMatches(directories, search, [&found](std::string path) {
        found.push_back(std::move(path));
        return true;
    });
    return found;
}

std::string FindFirstResourceFile(std::vector<std::string> const& directories,
                                  ResourceFileSearch const& search)
{
    std::string first;
    visitMatches(directories, search, [&first](std::string path) {
        first = std::move(path);
        return false;
    });
    return first;
}

std::vector<std::string> SystemVariants(std::string_view language)
{
    return {std::string(language), std::string(SystemFamilyWord), std::string(SystemNameWord)};
}

std::string SystemFileName(std::vector<std::string> const& directories, std::string_view name,
                           std::string_view language)
{
    if (IsAbsoluteFileName(name))
        return std::string(name);
    std::string found =
        FindFirstResourceFile(directories, {.name = std::string(name), .variants = SystemVariants(language)});
    if (found.empty() && language != "English")
        found = FindFirstResourceFile(directories,
                                      {.name = std::string(name), .variants = SystemVariants("English")});
    return found;
}
