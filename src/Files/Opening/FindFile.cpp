#include "Files/Opening/FindFile.h"

#include "Foundation/Files/Reach.h"
#include "Foundation/Text/UTF8.h"
#include "Platform/Dialogs/MacNavDialog.h"
#include "Resources/FileNameTokens.h"
#include "Resources/InterfaceLanguage.h"
#include "Resources/OptionDirectories.h"
#include "Resources/ResourceFiles.h"
#include "Resources/TextResources.h"

bool IsFileOrOutOfReach(std::string const& path)
{
    return !IsInReach(path) || FileExistsAndReadable(path);
}

std::string FindFileInPaths(std::string const& name, CellStyleCommand paths)
{
    const std::string expanded = ExpandDirectoryToken(name);
    if (IsAbsoluteFileName(name))
        return IsFileOrOutOfReach(expanded) ? expanded : std::string();
    return name.empty() ? std::string()
                        : SystemFileName(ExpandFileNameTokens(DirectoriesOfOption(paths)), expanded,
                                         InterfaceLanguage());
}

std::string LocateFile(TextResource title, std::string const& name, CellStyleCommand paths)
{
    if (std::string found = FindFileInPaths(name, paths); !found.empty())
        return found;
    NString question(GetTextResourceString(title));
    if (!name.empty())
        question.append(u": ").append(FromUTF8(FileDisplayName(name)));
    MacNavDialog dialog{.title = question};
    if (!dialog.run())
        return {};
    if (!name.empty() && !IsAbsoluteFileName(name))
        SetFileNameOption(paths, SplitPath(dialog.paths.front()).directory);
    return dialog.paths.front();
}
