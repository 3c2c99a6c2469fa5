#include "Files/WebFiles.h"

#include "Files/FileText.h"
#include "Files/FileThread.h"
#include "Files/Opening/LogInDialog.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Everlasting.h"
#include "Foundation/Files/Reach.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/Notebook.h"
#include "Options/StyleOptionNumbers.h"
#include "Resources/CacheFiles.h"
#include "Resources/FileFormats.h"
#include "Resources/OptionDirectories.h"
#include "Resources/Paths.h"

#include <algorithm>
#include <filesystem>
#include <future>
#include <map>
#include <stop_token>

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

// Without its scheme, and the name and password of the user.
std::string_view addressOf(std::string_view url)
{
    const std::string_view address = url.substr(schemeOf(url).size());
    return address.substr(address.substr(0, address.find_first_of("/?#")).rfind('@') + 1);
}

// Nor the place in it.
std::string_view pageOf(std::string_view url)
{
    const std::string_view address = addressOf(url);
    return address.substr(0, address.find('#'));
}

// Ends in a slash.
std::string webCacheDirectory()
{
    const std::string chosen = FirstDirectoryOfOption(StyleOption::WebNotebooksDirectory);
    return CollapseDoubleSlashes(
        (chosen.starts_with('/') ? chosen : AppendPathComponent(CacheDirectory(), "Web")) + "/");
}

bool isNamedInCache(std::string_view path)
{
    return path.starts_with(webCacheDirectory());
}

// No thread is left when the user gives up: a page can be let go at any moment.
WebAnswer fetch(WebRequest const& request)
{
    std::stop_source giveUp;
    std::packaged_task<WebAnswer()> task([&] { return FetchWebPage(request, giveUp.get_token()); });
    std::future<WebAnswer> answer = task.get_future();
    StartThread(std::move(task));
    const bool isDone = WaitForFileThread(TextResource::readingFileProgress, [&] {
        return answer.wait_for(std::chrono::milliseconds(50)) == std::future_status::ready;
    });
    if (!isDone)
        giveUp.request_stop();
    return answer.get();
}

std::vector<WebLogIn>& knownLogIns()
{
    static Everlasting<std::vector<WebLogIn>> only;
    return *only;
}

// Where a site wants to know who that is.
WebAnswer fetchAsUser(WebRequest request)
{
    std::vector<WebLogIn>& logIns = knownLogIns();
    while (true) {
        request.logIns = logIns;
        WebAnswer answer = fetch(request);
        if (answer.askingSite.empty())
            return answer;
        std::erase_if(logIns, [&](WebLogIn const& known) { return known.site == answer.askingSite; });
        std::optional<WebLogIn> logIn = AskForLogIn(answer);
        if (!logIn)
            return answer;
        logIns.push_back(std::move(*logIn));
    }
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
    const FileFamily family = RowOfFormat(FileFormatFromName(page.substr(0, page.find('?')))).family;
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
    if (!IsInReach(webCacheDirectory()) || !IsInReach(path))
        return false;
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

std::string URLForOthers(std::string_view url)
{
    return IsURL(url) ? std::string(schemeOf(url)).append(addressOf(url)) : std::string(url);
}

std::optional<std::string> FetchURLToData(WebRequest const& request)
{
    return fetchAsUser(request).page;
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
    const WebAnswer answer = URLToCachePath(request.url).empty() ? WebAnswer() : fetchAsUser(request);
    // The links of a page that has moved start from where it stands now.
    std::string const& url = IsNotebookURL(answer.url) ? answer.url : request.url;
    if (!answer.error.empty())
        ReportError(TextResource::cannotOpenFile, URLForOthers(request.url), answer.error);
    return answer.page ? KeepWebPage(url, *answer.page) : std::string();
}

std::string URLOfLink(Notebook const* notebook, std::string const& name)
{
    if (IsURL(name))
        return name;
    // There "/a.nb" is a page of the same site.
    if (!notebook || !isNamedInCache(notebook->filePath) ||
        (IsAbsoluteFileName(name) && !name.starts_with('/')))
        return {};
    char const* const source = GetCellStyleString(notebook->ownStyle(), StyleOption::NotebookWebSource);
    const std::string scheme(source && IsURL(source) ? schemeOf(source) : UsualScheme);
    return ResolveURL(scheme + notebook->filePath.substr(webCacheDirectory().size()), name);
}
