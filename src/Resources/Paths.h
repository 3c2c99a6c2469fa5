// Paths, and the plain questions about the files they name. Paths are native strings of any length.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// One "/" between both, however they end and begin; an empty directory gives the component.
std::string AppendPathComponent(std::string_view directory, std::string_view component);
std::string JoinPathComponents(std::initializer_list<std::string_view> components);
std::string CollapseDoubleSlashes(std::string path);

struct PathParts
{
    std::string directory; // "/" for a file directly below the root
    std::string name;
};
PathParts SplitPath(std::string_view path);
std::string FileDisplayName(std::string_view path);

// Absolute names are used as they are, without a search: "/…", "~/…" and tokens but for "~~language".
bool IsAbsoluteFileName(std::string_view name);
bool StripSuffix(std::string& name, std::string_view suffix);
std::string ReplaceFileExtension(std::string_view path, std::string_view extension);

// `path` seen from `base`, which ends in "/".
std::string MakeRelativePath(std::string_view base, std::string_view path);

enum class AccessMode
{
    Exists = 0,
    Readable = 4
};
bool FileAccess(std::string const& path, AccessMode mode);
// Pipes and devices, which may never end, are no files.
bool FileExistsAndReadable(std::string const& path);
bool IsRegularFile(std::string const& path);
bool IsDirectoryPath(std::string const& path);
bool IsSameFile(std::string const& first, std::string const& second);

// -1 when the file cannot be examined.
std::int64_t FileModificationTime(std::string const& path);
std::int64_t FileSize(std::string const& path);

// Both resolve directory tokens first. MakeDirectories stops at the first directory it cannot make.
bool MakeDirectory(std::string const& path);
bool MakeDirectories(std::string const& path);

struct DirectoryListing
{
    std::string extension = {}; // with its dot; empty for every name
    bool files = true;
    bool directories = false;
    bool fullPaths = true;
};
// Sorted by bytes. Files whose name begins with a dot are left out, and so is what is no regular file;
// nothing when the directory cannot be opened.
std::optional<std::vector<std::string>> ListDirectory(std::string const& path, DirectoryListing const& what);

bool CopyFile(std::string const& source, std::string const& destination);
