#include "Resources/UserDirectories.h"

#include "Foundation/Errors/Messages.h"
#include "Foundation/ProgramState.h"
#include "Foundation/TextResourceNames.h"
#include "Foundation/VersionInformation.h"
#include "Resources/Paths.h"

#include <algorithm>
#include <cstdlib>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <initializer_list>
#include <pwd.h>
#include <unistd.h>
#include <utility>

namespace {

// What the program expects below a base directory.
constexpr std::string_view baseTree[] = {"FrontEnd",
                                         "Applications",
                                         "Autoload",
                                         "Kernel",
                                         "SystemFiles/CharacterEncodings",
                                         "SystemFiles/SpellingDictionaries",
                                         "SystemFiles/Kernel",
                                         "SystemFiles/FrontEnd/Palettes",
                                         "SystemFiles/FrontEnd/StyleSheets"};
constexpr std::string_view userInitFile = "(** User Quorvelline initialization file **)\n\n";

std::string unwritableSettings;
std::string temporaryDirectory; // empty unless it is needed

// The value of the first of these variables that is set.
std::string environmentValue(std::initializer_list<char const*> names)
{
    for (char const* name : names)
        if (char const* value = std::getenv(name); value && *value)
            return value;
    return {};
}

// The desktop's variables count only as absolute paths.
std::string desktopDirectory(char const* variable, std::string_view customary)
{
    const std::string value = environmentValue({variable});
    const std::string parent =
        value.starts_with('/') ? value : AppendPathComponent(GetHomeDirectory(), customary);
    return AppendPathComponent(parent, GetProductIDName());
}

// One of the folders that desktops let their users choose: XDG_DOCUMENTS_DIR="$HOME/Documents".
std::string userFolder(std::string_view key, std::string_view otherwise)
{
    const std::string home = GetHomeDirectory();
    const std::string settings = environmentValue({"XDG_CONFIG_HOME"});
    std::ifstream file(AppendPathComponent(
        settings.starts_with('/') ? settings : AppendPathComponent(home, ".config"), "user-dirs.dirs"));
    const std::string begin = std::string(key) + "=\"";
    for (std::string line; std::getline(file, line);) {
        if (!line.starts_with(begin) || !line.ends_with('"') || line.size() == begin.size())
            continue;
        const std::string_view value =
            std::string_view(line).substr(begin.size(), line.size() - begin.size() - 1);
        constexpr std::string_view homeVariable = "$HOME";
        if (value.starts_with(homeVariable))
            return AppendPathComponent(home, value.substr(homeVariable.size()));
        if (value.starts_with('/'))
            return std::string(value);
    }
    return otherwise.empty() ? home : AppendPathComponent(home, otherwise);
}

bool ensureUserInitFile(std::string const& path)
{
    if (FileAccess(path, AccessMode::Exists))
        return true;
    std::ofstream file(path, std::ios::binary);
    file << userInitFile;
    return bool(file.flush());
}

std::string executablePath()
{
    std::error_code error;
    return std::filesystem::read_symlink("/proc/self/exe", error).string();
}

// The files that come with the program stand beside it, or, once installed, in the system's shared directory.
std::string topDirectoryOf(std::string const& executable)
{
    const std::string beside = SplitPath(executable).directory;
    for (std::string const& candidate :
         {beside, SplitPath(beside).directory,
          AppendPathComponent(SplitPath(beside).directory, "share/quorvelline")})
        if (IsDirectoryPath(AppendPathComponent(candidate, "SystemFiles")))
            return candidate;
    return beside;
}

// The program leaves the directory in which it was started.
std::string fromStart(std::string const& path)
{
    return path.empty() || IsAbsoluteFileName(path)
               ? path
               : AppendPathComponent(GetStartupDirectories().initial, path);
}

void setUserDirectories(StartupDirectories& directories, std::string const& preferences)
{
    const std::string one = fromStart(
        !preferences.empty() ? preferences
                             : environmentValue({"QUORVELLINE_USERBASE", "QUORVELLINE_USERADDONS"}));
    if (!one.empty()) {
        directories.userBase = directories.settings = directories.caches = directories.state = one;
        return;
    }
    directories.userBase = desktopDirectory("XDG_DATA_HOME", ".local/share");
    directories.settings = desktopDirectory("XDG_CONFIG_HOME", ".config");
    directories.caches = desktopDirectory("XDG_CACHE_HOME", ".cache");
    directories.state = desktopDirectory("XDG_STATE_HOME", ".local/state");
}

bool makeSettings(std::string const& directory)
{
    return MakeDirectories(AppendPathComponent(directory, "FrontEnd"));
}

constexpr struct
{
    std::string StartupDirectories::*directory;
    bool (*make)(std::string const& directory);
    bool isMissed; // by the next start, if it was temporary
} MadeDirectories[] = {
    {&StartupDirectories::userBase, EnsureUserBaseTree, true},
    {&StartupDirectories::settings, makeSettings, true},
    {&StartupDirectories::caches, MakeDirectories, false},
};

bool makeTemporaryDirectory()
{
    if (!temporaryDirectory.empty())
        return true;
    std::string path = AppendPathComponent(GetStartupDirectories().temporary, "quorvelline-XXXXXX");
    if (!mkdtemp(path.data()))
        return false;
    temporaryDirectory = path;
    return true;
}

// Notebooks can be read all the same where one of them can't be made. The state is never temporary: the next
// start looks there for what this one leaves.
bool makeUserDirectories(StartupDirectories& directories, bool mayBeTemporary)
{
    return std::ranges::all_of(MadeDirectories, [&](auto const& made) {
        std::string& directory = directories.*made.directory;
        if (made.make(directory))
            return true;
        if (!mayBeTemporary || !makeTemporaryDirectory())
            return false;
        if (made.isMissed)
            unwritableSettings = directory;
        directory = temporaryDirectory;
        return made.make(directory);
    });
}

}

std::string GetHomeDirectory()
{
    const std::string home = environmentValue({"HOME"});
    if (home.starts_with('/'))
        return home;
    const passwd* const user = getpwuid(geteuid());
    return user && *user->pw_dir ? user->pw_dir : "/";
}

std::string GetBaseDirectory()
{
    const std::string chosen = environmentValue({"QUORVELLINE_BASE", "QUORVELLINE_ADDONS"});
    return chosen.empty() ? AppendPathComponent("/usr/local/share", GetProductIDName()) : fromStart(chosen);
}

std::string GetUserDocumentsDirectory()
{
    return userFolder("XDG_DOCUMENTS_DIR", {});
}

std::string GetUserName()
{
    const passwd* const user = getpwuid(geteuid());
    return user && *user->pw_name ? user->pw_name : std::to_string(geteuid());
}

bool EnsureUserBaseTree(std::string const& base)
{
    return std::ranges::all_of(baseTree,
                               [&base](std::string_view directory) {
                                   return MakeDirectories(AppendPathComponent(base, directory));
                               }) &&
           ensureUserInitFile(AppendPathComponent(base, "Kernel/init.q"));
}

std::string const& UnwritableSettings()
{
    return unwritableSettings;
}

void RemoveTemporaryDirectories()
{
    std::error_code error;
    if (!temporaryDirectory.empty())
        std::filesystem::remove_all(std::exchange(temporaryDirectory, {}), error);
}

bool InitStartupDirectories(DirectoryChoices const& choices)
{
    StartupDirectories& directories = GetStartupDirectories();
    std::error_code error;
    directories.initial = std::filesystem::current_path(error).string();
    directories.executable = executablePath();
    directories.top = choices.top.empty() ? topDirectoryOf(directories.executable) : fromStart(choices.top);
    directories.launch = directories.top;
    directories.home = GetHomeDirectory();
    directories.base = GetBaseDirectory();
    directories.userDocuments = GetUserDocumentsDirectory();
    directories.desktop = userFolder("XDG_DESKTOP_DIR", "Desktop");
    directories.downloads = userFolder("XDG_DOWNLOAD_DIR", "Downloads");
    const std::string temporary = fromStart(environmentValue({"TMPDIR"}));
    directories.temporary = IsDirectoryPath(temporary) ? temporary : "/tmp";
    setUserDirectories(directories, choices.preferences);
    unwritableSettings.clear();

    if (makeUserDirectories(directories, choices.preferences.empty()))
        return true;
    ReportSeriousError(int(TextResource::cannotCreateDefaultsDirectory), directories.userBase);
    return false;
}
