#include "Files/WebFiles.h"

#include "Files/FileText.h"
#include "Files/FileThread.h"
#include "Foundation/Everlasting.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/Notebook.h"
#include "Options/StyleOptionNumbers.h"
#include "Resources/CacheFiles.h"
#include "Resources/FileFormats.h"
#include "Resources/OptionDirectories.h"
#include "Resources/Paths.h"

#include <algorithm>
#include <filesystem>
#include <map>

namespace {

constexpr std::string_view UsualScheme = "http://";

std::string_view schemeOf(std::string_view url)
{
    constexpr std::string_view schemes[] = {UsualScheme, "https://", "ftp://",
                                            "gopher://", "wais://",  "nfs://"};
    auto const* const scheme =
        std::ranges::find_if(schemes, [&](std::string_view each) { return url.starts_with(each); });
    return scheme == std::end(schemes) ? std::string_view() : *scheme;
}

// Without its scheme, the name and password of the user, and the place in the page.
std::string_view pageOf(std::string_view url)
{
    std::string_view page = url.substr(schemeOf(url).size());
    const std::size_t user = page.substr(0, page.find('/')).rfind('@');
    page.remove_prefix(user == page.npos ? 0 : user + 1);
    return page.substr(0, page.find('#'));
}

// Ends in a slash.
std::string webCacheDirectory()
{
    const std::vector<std::string> chosen = DirectoriesOfOption(CellStyleCommand::WebNotebooksDirectory);
    const bool isChosen = !chosen.empty() && IsAbsoluteFileName(chosen.front()) && chosen.front()[0] == '/';
    return CollapseDoubleSlashes((isChosen ? chosen.front() : AppendPathComponent(CacheDirectory(), "Web")) +
                                 "/");
}

bool isNamedInCache(std::string_view path)
{
    return path.starts_with(webCacheDirectory());
}

std::map<std::string, std::string>& sources()
{
    static Everlasting<std::map<std::string, std::string>> only;
    return *only;
}

}

bool IsURL(std::string_view name)
{
    return !schemeOf(name).empty();
}

bool IsNotebookURL(std::string_view name)
{
    const std::string_view page = pageOf(name);
    const FileFamily family = RowOfFormat(FileTypeFromName(page.substr(0, page.find('?')))).family;
    return IsURL(name) && page.find('/') != page.npos &&
           (family == FileFamily::Notebooks || family == FileFamily::Packages);
}

std::string URLToCachePath(std::string_view url)
{
    const std::string_view page = pageOf(url);
    const std::filesystem::path parts(page);
    if (page.empty() || page.find('\0') != page.npos || std::ranges::find(parts, "..") != parts.end())
        return {};
    return CollapseDoubleSlashes(webCacheDirectory() + std::string(page) +
                                 (page.ends_with('/') ? "index" : ""));
}

// Links and dots lead there, too.
bool IsInWebCache(std::string const& path)
{
    if (path.empty() || isNamedInCache(path))
        return !path.empty();
    std::error_code error;
    const std::string folder = std::filesystem::canonical(webCacheDirectory(), error).string();
    const std::string file = std::filesystem::weakly_canonical(path, error).string();
    return !folder.empty() && file.starts_with(folder + '/');
}

std::string WebSourceOf(std::string const& path)
{
    const auto known = sources().find(path);
    return known == sources().end() ? std::string(UsualScheme) : known->second;
}

std::optional<std::string> FetchURLToData(WebRequest const& request)
{
    return CallOnFileThread(TextResource::readingFileProgress, [request] { return FetchWebPage(request); })
        .value_or(std::nullopt);
}

std::string KeepWebPage(std::string const& url, std::string const& page)
{
    const std::string path = URLToCachePath(url);
    if (path.empty() || !MakeDirectories(SplitPath(path).directory) ||
        ReplaceFileText(path, page, false).error)
        return {};
    sources()[path] = schemeOf(url);
    return path;
}

std::string FetchURLToCache(WebRequest const& request)
{
    const std::optional<std::string> page =
        URLToCachePath(request.url).empty() ? std::nullopt : FetchURLToData(request);
    return page ? KeepWebPage(request.url, *page) : std::string();
}

std::string URLOfLink(Notebook const* notebook, std::string const& name)
{
    if (IsURL(name))
        return name;
    if (!notebook || !isNamedInCache(notebook->filePath) || IsAbsoluteFileName(name))
        return {};
    char const* const source = GetCellStyleString(notebook->ownStyle(), CellStyleCommand::NotebookWebSource);
    const std::string scheme(source && IsURL(source) ? schemeOf(source) : UsualScheme);
    return ResolveURL(scheme + notebook->filePath.substr(webCacheDirectory().size()), name);
}
