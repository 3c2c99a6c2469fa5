#include "Resources/CacheFiles.h"

#include "Foundation/ProgramState.h"
#include "Foundation/VersionInformation.h"
#include "Resources/Paths.h"
#include "Resources/SystemQueries.h"

#include <filesystem>
#include <sys/stat.h>

namespace {

std::string_view extensionOf(CacheKind kind)
{
    switch (kind) {
    case CacheKind::PackedTable:
        return ".pbf";
    case CacheKind::Expression:
        return ".ml";
    case CacheKind::WordList:
        return ".clm";
    }
    return {};
}

// The part below the directories that may move; a path elsewhere keeps all its parts.
std::string movablePart(std::string_view source)
{
    StartupDirectories const& directories = GetStartupDirectories();
    for (std::string const& directory : {directories.top, directories.base, directories.userBase})
        if (!directory.empty() && source.starts_with(directory) &&
            source.substr(directory.size()).starts_with('/'))
            return std::string(source.substr(directory.size()));
    return std::string(source);
}

}

std::string CacheDirectory()
{
    return JoinPathComponents({GetStartupDirectories().caches, "FrontEnd",
                               std::string(GetProductVersion()) + " Caches", SystemNameWord});
}

std::string CacheFileName(std::string_view source, CacheKind kind)
{
    // Behind a root ".." leads nowhere, so the result stays below the cache directory.
    const std::filesystem::path below = std::filesystem::path("/" + movablePart(source)).lexically_normal();
    const std::string path = AppendPathComponent(CacheDirectory(), below.string());
    MakeDirectories(SplitPath(path).directory);
    return std::filesystem::path(path).replace_extension(extensionOf(kind)).string();
}

std::uint32_t CacheStamp(std::string const& source)
{
    struct stat status;
    if (stat(source.c_str(), &status) != 0)
        return 0;
    std::uint64_t mixed = std::uint64_t(status.st_size);
    for (std::uint64_t part : {std::uint64_t(status.st_mtim.tv_sec), std::uint64_t(status.st_mtim.tv_nsec)})
        mixed = (mixed ^ part) * 0x9E3779B97F4A7C15u;
    return std::uint32_t(mixed >> 32) | 1;
}
