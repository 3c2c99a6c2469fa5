#include "Synaptor/Peers/LinkDirectory.h"

#include "Synaptor/Synaptor.h"

#include <algorithm>
#include <cstdlib>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>

namespace {

constexpr std::size_t LongestName = 64;
constexpr std::string_view KeyName = "key"; // also begins the names of the files it is made in

std::string DirectoryPath()
{
    const char* const runtime = std::getenv("XDG_RUNTIME_DIR");
    return runtime && *runtime ? std::string(runtime) + "/synaptor"
                               : "/tmp/synaptor-" + std::to_string(getuid());
}

bool IsNameCharacter(char character)
{
    const char letter = char(character | 0x20);
    return (letter >= 'a' && letter <= 'z') || (character >= '0' && character <= '9') ||
           std::string_view("-_.$").find(character) != std::string_view::npos;
}

}

bool IsLocalLinkName(std::string_view name)
{
    const bool isKey = name == KeyName || name.starts_with(std::string(KeyName) + ".");
    return !name.empty() && name.size() <= LongestName && name.front() != '.' && !isKey &&
           std::all_of(name.begin(), name.end(), IsNameCharacter);
}

bool IsOwnAlone(struct stat const& status)
{
    return status.st_uid == geteuid() && (status.st_mode & 077) == 0;
}

LinkDirectory::LinkDirectory(int& error) : path(DirectoryPath())
{
    struct stat status;
    mkdir(path.c_str(), 0700);
    const bool isSound = lstat(path.c_str(), &status) == 0 && S_ISDIR(status.st_mode) && IsOwnAlone(status);
    error = isSound ? SYErrorNone : SYErrorRefused;
}

std::string LinkDirectory::pathOfKey() const
{
    return pathOf(KeyName);
}

Descriptor LinkDirectory::lock() const
{
    Descriptor directory(open(path.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    if (directory)
        flock(directory.get(), LOCK_EX);
    return directory;
}
