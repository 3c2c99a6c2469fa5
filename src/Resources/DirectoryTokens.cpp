#include "Resources/DirectoryTokens.h"

#include "Foundation/ProgramState.h"
#include "Resources/InterfaceLanguage.h"
#include "Resources/SystemQueries.h"

namespace {

template <std::string StartupDirectories::*member>
std::string directory()
{
    return GetStartupDirectories().*member;
}

std::string systemFamily()
{
    return std::string(SystemFamilyWord);
}

std::string systemName()
{
    return std::string(SystemNameWord);
}

std::string machineName()
{
    return GetMachineName();
}

using Directories = StartupDirectories;

constexpr DirectoryToken tokens[] = {
    {"~~prefs", "$UserAddOnsDirectory", directory<&Directories::settings>},
    {"~~prefs", "$PreferencesDirectory", directory<&Directories::settings>},
    {"~~userbase", "$UserBaseDirectory", directory<&Directories::userBase>},
    {"~~addons", "$AddOnsDirectory", directory<&Directories::base>},
    {"~~base", "$BaseDirectory", directory<&Directories::base>},
    {"~~userdocuments", "$UserDocumentsDirectory", directory<&Directories::userDocuments>},
    {EvaluationDirectoryToken, "EvaluationDirectory", nullptr, true},
    {"~~top", "$TopDirectory", directory<&Directories::top>},
    {"~~install", "$InstallationDirectory", directory<&Directories::top>},
    {"~~language", "$Language", InterfaceLanguage},
    {"~~machinetype", "$MachineType", systemFamily},
    {"~~machineid", "$MachineID", machineName},
    {"~~systemid", "$SystemID", systemName},
    {"~~launch", "$LaunchDirectory", directory<&Directories::launch>},
    {"~~initial", "$InitialDirectory", directory<&Directories::initial>},
    {"~~desktop", "$DesktopDirectory", directory<&Directories::desktop>},
    {"~~downloads", "$DownloadsDirectory", directory<&Directories::downloads>},
    {"~~temporaryprefix", "$TemporaryPrefix", directory<&Directories::temporary>},
    {"~", "$HomeDirectory"},
    {WildcardToken, "_"},
    {WildcardToken, "Blank"},
    {"~~localappdata", "$LocalApplicationDataDirectory"},
    {"~~remoteappdata", "$RemoteApplicationDataDirectory"},
    {"~~programfilesx86", "$ProgramFilesX86Directory"},
    {"~~programfiles", "$ProgramFilesDirectory"},
    {"~~none", "None"},
    {"~~Automatic", "Automatic"},
    {ParentDirectoryToken, "ParentDirectory", nullptr, true},
    {"/", "$RootDirectory"},
};

}

std::span<DirectoryToken const> DirectoryTokens()
{
    return tokens;
}
