#include "Files/Opening/FindFile.h"

#include "Platform/Dialogs/MacNavDialog.h"
#include "Resources/FileNameTokens.h"
#include "Resources/InterfaceLanguage.h"
#include "Resources/OptionDirectories.h"
#include "Resources/ResourceFiles.h"
#include "Resources/TextResources.h"

std::string FindFileInPaths(std::string const& name, CellStyleCommand paths)
{
    const std::string expanded = ExpandDirectoryToken(name);
    if (IsAbsoluteFileName(name))
        return FileExistsAndReadable(expanded) ? expanded : std::string();
    return name.empty() ? std::string()
                        : SystemFileName(ExpandFileNameTokens(DirectoriesOfOption(paths)), expanded,
                                         InterfaceLanguage());
}

std::string LocateFile(TextResource title, std::string const& name, CellStyleCommand paths)
{
    if (std::string found = FindFileInPaths(name, paths); !found.empty())
        return found;
    MacNavDialog dialog{.title = NString(GetTextResourceString(title))};
    if (!dialog.run())
        return {};
    if (!name.empty())
        SetFileNameOption(paths, SplitPath(dialog.paths.front()).directory);
    return dialog.paths.front();
}
