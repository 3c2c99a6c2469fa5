#include "Files/TrustedPlaces.h"

#include "Boxes/EvaluationServices.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Files/WebFiles.h"
#include "Foundation/Everlasting.h"
#include "Foundation/Files/Reach.h"
#include "Foundation/ProgramState.h"
#include "Notebook/Notebook.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Resources/FileNameTokens.h"
#include "Resources/OptionDirectories.h"
#include "Resources/Paths.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <map>
#include <vector>

namespace {

constexpr char TrustByDefault[] = "TrustByDefault";

bool isAmong(std::vector<std::string> const& places, std::filesystem::path const& folder)
{
    return std::ranges::any_of(places, [&](std::string const& place) { return IsSameFile(place, folder); });
}

// What somebody opens in an archive, a mail or a browser comes from there. At home programs hide their
// folders.
bool isOfOtherProgram(std::filesystem::path const& folder)
{
    std::vector<std::string> others;
    for (char const* const variable : {"XDG_CACHE_HOME", "XDG_RUNTIME_DIR"})
        if (char const* const place = std::getenv(variable); place && *place)
            others.emplace_back(place);
    return isAmong(others, folder) || (folder.filename().string().starts_with('.') &&
                                       isAmong({GetStartupDirectories().home}, folder.parent_path()));
}

// As /tmp, where each takes away only what is his.
bool isForEverybody(std::filesystem::path const& folder)
{
    using std::filesystem::perms;
    constexpr perms shared = perms::others_write | perms::sticky_bit;
    std::error_code error;
    return (std::filesystem::status(folder, error).permissions() & shared) == shared && !error;
}

bool isTrustedElsewhere()
{
    // Automatic trusts what no list names, too.
    return GetCellStyleBool(GetGlobalCellStyle(), StyleOption::NotebookSecurityOptionsTrustByDefault);
}

bool isBelowTrustedFolder(std::filesystem::path const& path)
{
    const std::vector<std::string> trusted =
        ExpandFileNameTokens(DirectoriesOfOption(StyleOption::NotebookSecurityOptionsTrustedPath));
    const std::vector<std::string> untrusted =
        ExpandFileNameTokens(DirectoriesOfOption(StyleOption::NotebookSecurityOptionsUntrustedPath));
    for (std::filesystem::path place = path;; place = place.parent_path()) {
        if (isAmong(trusted, place))
            return true;
        if (isAmong(untrusted, place) || isOfOtherProgram(place) || isForEverybody(place))
            return false;
        if (!place.has_relative_path())
            return isTrustedElsewhere();
    }
}

// A link is as foreign as what it leads to.
bool isInTrustedPlace(std::string const& path)
{
    std::error_code error;
    const std::filesystem::path real = std::filesystem::weakly_canonical(path, error);
    const std::filesystem::path written = std::filesystem::path(path).lexically_normal(); // without ..
    return !IsInWebCache(path) && !error && isBelowTrustedFolder(written) && isBelowTrustedFolder(real);
}

}

// While its disk is silent a place is what it was.
bool IsInTrustedPlace(std::string const& path)
{
    static Everlasting<std::map<std::string, bool>> known;
    if (IsInReach(path))
        (*known)[path] = isInTrustedPlace(path);
    return (*known)[path];
}

bool IsPartOfProgram(std::string const& path)
{
    const std::vector<std::string> own = ExpandFileNameTokens({"~~top"});
    std::error_code error; // leaves an empty path, which is part of nothing
    for (std::filesystem::path place = std::filesystem::weakly_canonical(path, error);
         place.has_relative_path(); place = place.parent_path())
        if (isAmong(own, place))
            return true;
    return false;
}

bool IsFromTrustedPlace(Notebook const& notebook)
{
    ContentOrigin const& origin = *notebook.origin;
    return origin.kind == ContentOrigin::User ||
           (origin.kind != ContentOrigin::Others && !origin.file.empty() && IsInTrustedPlace(origin.file));
}

bool MayReachOut(Notebook const& notebook)
{
    return GetEvaluationServices().isTrusted(notebook) || IsFromTrustedPlace(notebook);
}

bool IsFromElsewhere(Notebook const& notebook)
{
    ContentOrigin const& origin = *notebook.origin;
    return !GetEvaluationServices().isTrusted(notebook) &&
           !(origin.kind == ContentOrigin::Documentation ? IsPartOfProgram(origin.file)
                                                         : IsFromTrustedPlace(notebook));
}

ExprObject const* MarkOfOthers(Notebook const& notebook)
{
    static ExprRef const& mark =
        *new ExprRef(MakeListExpr(MakeRuleExpr(MakeStringExpr(TrustByDefault), Symbol::False)));
    return IsFromElsewhere(notebook) ? mark.get() : nullptr;
}

bool IsMarkedAsForeign(std::string_view text)
{
    constexpr std::string_view mark[] = {"NotebookSecurityOptions", "->", "{",
                                         "\"TrustByDefault\"",      "->", "False"};
    if (!memmem(text.data(), text.size(), TrustByDefault, std::strlen(TrustByDefault)))
        return false;
    for (std::size_t at = text.find(mark[0]); at != text.npos; at = text.find(mark[0], at + 1)) {
        std::string_view rest = text.substr(at);
        const bool isWhole = std::ranges::all_of(mark, [&](std::string_view word) {
            rest.remove_prefix(std::min(rest.find_first_not_of(" \t\r\n"), rest.size()));
            const bool isNext = rest.starts_with(word);
            rest.remove_prefix(isNext ? word.size() : 0);
            return isNext;
        });
        if (isWhole)
            return true;
    }
    return false;
}
