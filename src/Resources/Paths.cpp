#include "Resources/Paths.h"

#include "Foundation/Files/FileCalls.h"
#include "Foundation/Files/Reach.h"
#include "Resources/DirectoryTokens.h"
#include "Resources/FileNameTokens.h"
#include "Synaptor/Peers/Descriptor.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <climits>
#include <dirent.h>
#include <fcntl.h>
#include <memory>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <unistd.h>
#include <utility>

namespace {

constexpr std::size_t longestFileName = 255;

struct DirectoryCloser
{
    void operator()(DIR* directory) const { closedir(directory); }
};

bool writeAll(int descriptor, char const* bytes, ssize_t count)
{
    while (count > 0) {
        const ssize_t written = write(descriptor, bytes, std::size_t(count));
        if (written < 0 && errno != EINTR)
            return false;
        if (written > 0) {
            bytes += written;
            count -= written;
        }
    }
    return true;
}

std::string_view extensionOf(std::string_view name)
{
    const std::size_t dot = name.rfind('.');
    return dot == std::string_view::npos ? std::string_view() : name.substr(dot);
}

std::optional<std::vector<std::string>> listDirectory(std::string const& directory,
                                                      DirectoryListing const& what)
{
    const std::unique_ptr<DIR, DirectoryCloser> opened(opendir(directory.c_str()));
    if (!opened)
        return std::nullopt;

    std::vector<std::string> found;
    while (const dirent* entry = readdir(opened.get())) {
        const std::string_view name = entry->d_name;
        if (name == "." || name == "..")
            continue;
        std::string full = AppendPathComponent(directory, name);
        const bool isWanted = IsDirectoryPath(full)
                                  ? what.directories
                                  : what.files && !name.starts_with('.') && IsRegularFile(full);
        if (!isWanted)
            continue;
        if (!what.extension.empty() && extensionOf(name) != what.extension)
            continue;
        found.push_back(what.fullPaths ? std::move(full) : std::string(name));
    }
    std::sort(found.begin(), found.end());
    return found;
}

}

std::string AppendPathComponent(std::string_view directory, std::string_view component)
{
    std::string path(directory);
    if (path.empty())
        return std::string(component);
    if (component.empty())
        return path;
    if (path.back() == '/')
        path.pop_back();
    if (component.front() != '/')
        path += '/';
    return path.append(component);
}

std::string JoinPathComponents(std::initializer_list<std::string_view> components)
{
    std::string path;
    for (std::string_view component : components)
        path = AppendPathComponent(path, component);
    return path;
}

std::string CollapseDoubleSlashes(std::string path)
{
    path.erase(std::unique(path.begin(), path.end(), [](char a, char b) { return a == '/' && b == '/'; }),
               path.end());
    return path;
}

PathParts SplitPath(std::string_view path)
{
    const std::size_t slash = path.rfind('/');
    if (slash == std::string_view::npos)
        return {"", std::string(path)};
    return {std::string(path.substr(0, std::max<std::size_t>(slash, 1))),
            std::string(path.substr(slash + 1))};
}

std::string FileDisplayName(std::string_view path)
{
    return SplitPath(path).name;
}

bool IsAbsoluteFileName(std::string_view name)
{
    if (name.starts_with('/') || name == "~" || name.starts_with("~/"))
        return true;
    if (name.starts_with("~~language"))
        return false;
    return std::ranges::any_of(DirectoryTokens(), [name](DirectoryToken const& token) {
        const std::string_view rest = name.substr(std::min(token.text.size(), name.size()));
        return token.text.starts_with("~~") && name.starts_with(token.text) &&
               (rest.empty() || rest.front() == '/');
    });
}

bool StripSuffix(std::string& name, std::string_view suffix)
{
    if (name.size() <= suffix.size() || !name.ends_with(suffix))
        return false;
    name.resize(name.size() - suffix.size());
    return true;
}

std::string ReplaceFileExtension(std::string_view path, std::string_view extension)
{
    std::string result(path);
    for (std::string_view known : {".nb", ".qa", ".qb", ".q"})
        if (StripSuffix(result, known))
            break;
    const std::size_t nameLength = SplitPath(result).name.size();
    if (nameLength + extension.size() > longestFileName)
        result.resize(result.size() - std::min(nameLength, nameLength + extension.size() - longestFileName));
    return result.append(extension);
}

std::string MakeRelativePath(std::string_view base, std::string_view path)
{
    const auto [baseEnd, pathEnd] = std::mismatch(base.begin(), base.end(), path.begin(), path.end());
    const std::string_view shared = base.substr(0, std::size_t(baseEnd - base.begin()));
    const std::size_t slash = shared.rfind('/');
    if (slash == std::string_view::npos)
        return std::string(path);

    std::string relative;
    for (char character : base.substr(slash + 1))
        if (character == '/')
            relative += "../";
    return relative.append(path.substr(slash + 1));
}

bool FileAccess(std::string const& path, AccessMode mode)
{
    return AskDisk(path,
                   [=] { return access(path.c_str(), mode == AccessMode::Readable ? R_OK : F_OK) == 0; });
}

bool FileExistsAndReadable(std::string const& path)
{
    return FileAccess(path, AccessMode::Readable) && IsRegularFile(path);
}

bool IsDirectoryPath(std::string const& path)
{
    const std::optional<struct stat> status = StatusOfFile(path);
    return status && S_ISDIR(status->st_mode);
}

bool IsRegularFile(std::string const& path)
{
    const std::optional<struct stat> status = StatusOfFile(path);
    return status && S_ISREG(status->st_mode);
}

bool IsSameFile(std::string const& first, std::string const& second)
{
    const std::optional<struct stat> a = StatusOfFile(first), b = StatusOfFile(second);
    return a && b ? a->st_dev == b->st_dev && a->st_ino == b->st_ino : first == second;
}

std::int64_t FileModificationTime(std::string const& path)
{
    const std::optional<struct stat> status = StatusOfFile(path);
    return status ? std::int64_t(status->st_mtim.tv_sec) : -1;
}

std::int64_t FileSize(std::string const& path)
{
    const std::optional<struct stat> status = StatusOfFile(path);
    return status ? std::int64_t(status->st_size) : -1;
}

bool MakeDirectory(std::string const& path)
{
    return AskDisk(path, [path] { return mkdir(path.c_str(), 0777) == 0; });
}

bool MakeDirectories(std::string const& path)
{
    const std::string expanded = CollapseDoubleSlashes(ExpandDirectoryToken(path));
    for (std::size_t end = expanded.find('/', 1); end != std::string::npos;
         end = expanded.find('/', end + 1)) {
        const std::string parent = expanded.substr(0, end);
        if (!IsDirectoryPath(parent) && !MakeDirectory(parent))
            return false;
    }
    return IsDirectoryPath(expanded) || MakeDirectory(expanded);
}

std::optional<std::vector<std::string>> ListDirectory(std::string const& path, DirectoryListing const& what)
{
    const std::string directory = ExpandDirectoryToken(path);
    return AskDisk(directory, [=] { return listDirectory(directory, what); });
}

bool CopyFile(std::string const& source, std::string const& destination)
{
    const Descriptor from(OpenDescriptorStream(source.c_str(), O_RDONLY | O_NONBLOCK));
    struct stat status;
    if (!from || fstat(from.get(), &status) != 0 || !S_ISREG(status.st_mode) ||
        IsSameFile(source, destination))
        return false;
    Descriptor to(
        OpenDescriptorStream(destination.c_str(), O_WRONLY | O_CREAT | O_TRUNC, status.st_mode & 0777));
    if (!to)
        return false;

    std::array<char, 65536> block;
    ssize_t count;
    while ((count = read(from.get(), block.data(), block.size())) != 0)
        if (count < 0 ? errno != EINTR : !writeAll(to.get(), block.data(), count))
            return false;
    return to.close();
}
