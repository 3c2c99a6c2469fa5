#include "Files/Opening/FindFile.h"

#include "Foundation/Files/Reach.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Platform/Dialogs/ChooserDialog.h"
#include "Resources/FileNameTokens.h"
#include "Resources/InterfaceLanguage.h"
#include "Resources/OptionDirectories.h"
#include "Resources/ResourceFiles.h"
#include "Resources/TextResources.h"

bool IsFileOrOutOfReach(std::string const& path)
{
    return !IsInReach(path) || FileExistsAndReadable(path);
}

std::string FindFileInPaths(std::string const& name, StyleOption paths)
{
    const std::string expanded = ExpandDirectoryToken(name);
    if (IsAbsoluteFileName(name))
        return IsFileOrOutOfReach(expanded) ? expanded : std::string();
    return name.empty() ? std::string()
                        : SystemFileName(ExpandFileNameTokens(DirectoriesOfOption(paths)), expanded,
                                         InterfaceLanguage());
}

std::string AskForFile(std::string const& name, std::string const& folder)
{
    String question(GetTextResourceString(TextResource::locateFileTitle));
    if (!name.empty())
        question.append(u": ").append(FromUTF8(FileDisplayName(name)));
    ChooserDialog dialog{.title = question, .folder = folder};
    return dialog.run() ? dialog.paths.front() : std::string();
}
