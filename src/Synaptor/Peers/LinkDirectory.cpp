#include "Synaptor/Peers/LinkDirectory.h"

#include "Synaptor/Synaptor.h"

#include <algorithm>
#include <cstdlib>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/random.h>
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

bool IsOwnAlone(struct stat const& status)
{
    return status.st_uid == geteuid() && (status.st_mode & 077) == 0;
}

bool IsNameCharacter(char character)
{
    const char letter = char(character | 0x20);
    return (letter >= 'a' && letter <= 'z') || (character >= '0' && character <= '9') ||
           std::string_view("-_.$").find(character) != std::string_view::npos;
}

// A key appears whole or not at all, and the first one made stays.
void MakeKeyFile(std::string const& path)
{
    LinkKey key;
    if (getentropy(key.data(), key.size()) != 0)
        return;
    std::string temporary = path + ".XXXXXX";
    const Descriptor file(mkostemp(temporary.data(), O_CLOEXEC));
    if (!file)
        return;
    if (write(file.get(), key.data(), key.size()) == ssize_t(key.size()))
        static_cast<void>(link(temporary.c_str(), path.c_str()) == 0);
    unlink(temporary.c_str());
}

}

bool IsLocalLinkName(std::string_view name)
{
    const bool isKey = name == KeyName || name.starts_with(std::string(KeyName) + ".");
    return !name.empty() && name.size() <= LongestName && name.front() != '.' && !isKey &&
           std::all_of(name.begin(), name.end(), IsNameCharacter);
}

LinkDirectory::LinkDirectory(int& error) : path(DirectoryPath())
{
    struct stat status;
    mkdir(path.c_str(), 0700);
    const bool isSound = lstat(path.c_str(), &status) == 0 && S_ISDIR(status.st_mode) && IsOwnAlone(status);
    error = isSound ? SYErrorNone : SYErrorRefused;
}

Descriptor LinkDirectory::lock() const
{
    Descriptor directory(open(path.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    if (directory)
        flock(directory.get(), LOCK_EX);
    return directory;
}

bool ReadLinkKey(LinkKey& key)
{
    std::string path;
    if (const char* const named = std::getenv("SYNAPTOR_KEY_FILE")) {
        path = named;
    } else {
        int error;
        const LinkDirectory directory(error);
        if (error)
            return false;
        path = directory.pathOf(KeyName);
    }
    if (access(path.c_str(), F_OK) != 0)
        MakeKeyFile(path);

    const Descriptor file(open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));
    struct stat status;
    return file && fstat(file.get(), &status) == 0 && S_ISREG(status.st_mode) && IsOwnAlone(status) &&
           status.st_size == off_t(key.size()) &&
           read(file.get(), key.data(), key.size()) == ssize_t(key.size());
}
