#include "Files/TrustedPlaces.h"

#include "Boxes/EvaluationServices.h"
#include "Files/WebFiles.h"
#include "Notebook/Notebook.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Resources/FileNameTokens.h"
#include "Resources/OptionDirectories.h"

#include <algorithm>
#include <filesystem>
#include <vector>

namespace {

bool isAmong(std::vector<std::string> const& places, std::filesystem::path const& folder)
{
    return std::ranges::any_of(places, [&](std::string const& place) {
        std::error_code error;
        return std::filesystem::equivalent(place, folder, error) && !error;
    });
}

bool isTrustedElsewhere()
{
    // As keywords: False, True, and Automatic, which trusts what no list names.
    return GetCellStyleInt(GetGlobalCellStyle(), CellStyleCommand::NotebookSecurityOptionsTrustByDefault) !=
           0;
}

}

bool IsInTrustedPlace(std::string const& path)
{
    if (IsInWebCache(path))
        return false;
    const std::vector<std::string> trusted =
        ExpandFileNameTokens(DirectoriesOfOption(CellStyleCommand::NotebookSecurityOptionsTrustedPath));
    const std::vector<std::string> untrusted =
        ExpandFileNameTokens(DirectoriesOfOption(CellStyleCommand::NotebookSecurityOptionsUntrustedPath));
    for (std::filesystem::path place = path;; place = place.parent_path()) {
        if (isAmong(trusted, place))
            return true;
        if (isAmong(untrusted, place))
            return false;
        if (!place.has_relative_path())
            return isTrustedElsewhere();
    }
}

bool IsFromTrustedPlace(Notebook const& notebook)
{
    Notebook::Origin const& origin = notebook.origin;
    return !origin.isOtherProgram && (origin.file.empty() || IsInTrustedPlace(origin.file));
}

bool MayReachOut(Notebook const& notebook)
{
    return GetEvaluationServices().isTrusted(notebook) || IsFromTrustedPlace(notebook);
}
