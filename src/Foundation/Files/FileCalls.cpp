#include "Foundation/Files/FileCalls.h"

#include "Foundation/Files/Reach.h"
#include "Foundation/System/Threads.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <fcntl.h>
#include <filesystem>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>
#include <utility>

namespace {

struct OpenMode
{
    std::string_view name;
    int flags;
    const char* streamMode;
};
constexpr OpenMode openModes[] = {
    // Opening must not wait for the other end of a pipe; a regular file knows no difference.
    {"r", O_RDONLY | O_NONBLOCK, "rb"},
    {"r+", O_RDWR, "r+b"},
    {"rw", O_RDWR | O_CREAT, "r+b"},
    {"w", O_WRONLY | O_CREAT | O_TRUNC, "wb"},
    {"w+", O_RDWR | O_CREAT | O_TRUNC, "w+b"},
    {"a", O_WRONLY | O_CREAT | O_APPEND, "ab"},
    {"a+", O_RDWR | O_CREAT | O_APPEND, "a+b"},
};

const OpenMode* findMode(std::string name)
{
    std::erase(name, 'b');
    for (OpenMode const& mode : openModes)
        if (mode.name == name)
            return &mode;
    errno = EINVAL;
    return nullptr;
}

bool mayOpen(int descriptor, bool isOnlyRead)
{
    struct stat status;
    if (fstat(descriptor, &status) != 0)
        return false;
    errno = S_ISDIR(status.st_mode) ? EISDIR : EINVAL;
    return isOnlyRead ? S_ISREG(status.st_mode) : !S_ISDIR(status.st_mode);
}

// The file that symbolic links lead to, so that they stay. It need not exist.
std::string linkedPath(std::filesystem::path path)
{
    constexpr int mostLinks = 40;
    std::error_code error;
    for (int i = 0; i < mostLinks && std::filesystem::is_symlink(path, error); ++i)
        path = path.parent_path() / std::filesystem::read_symlink(path, error);
    return path;
}

// Beside the path, for the rename; short, since the name itself may be as long as names can be.
std::string nextTemporaryPath(std::string const& path)
{
    static std::atomic<unsigned> count = 0;
    const std::string name = ".new-" + std::to_string(getpid()) + "-" + std::to_string(count++);
    return std::filesystem::path(path).parent_path() / name;
}

// Tags, labels and access lists, as far as the folder knows them.
void copyAttributes(std::string const& old, int descriptor, bool hasGroup)
{
    const auto length = [](ssize_t answer) { return std::size_t(std::max<ssize_t>(answer, 0)); };
    std::string names(length(listxattr(old.c_str(), nullptr, 0)), '\0');
    names.resize(length(listxattr(old.c_str(), names.data(), names.size())));
    for (std::size_t at = 0; at < names.size(); at = names.find('\0', at) + 1) {
        const std::string name = names.c_str() + at;
        if (!hasGroup && name.starts_with("system.posix_acl"))
            continue;
        std::string value(length(getxattr(old.c_str(), name.c_str(), nullptr, 0)), '\0');
        value.resize(length(getxattr(old.c_str(), name.c_str(), value.data(), value.size())));
        fsetxattr(descriptor, name.c_str(), value.data(), value.size(), 0);
    }
}

// The rights of a group that the new file cannot have would go to another one.
void takeOverRights(std::string const& old, struct stat const& status, int descriptor)
{
    constexpr mode_t all = 07777, ofGroup = 070;
    fremovexattr(descriptor, "system.posix_acl_access"); // what the folder gives to new files
    const bool hasGroup = fchown(descriptor, status.st_uid, status.st_gid) == 0 ||
                          fchown(descriptor, uid_t(-1), status.st_gid) == 0;
    fchmod(descriptor, status.st_mode & (hasGroup ? all : all & ~ofGroup));
    copyAttributes(old, descriptor, hasGroup);
}

std::string openFileName(int descriptor)
{
    return "/proc/self/fd/" + std::to_string(descriptor);
}

// Without a name, which it gets when it is complete: nothing is left of it if the program ends before. -1
// where the folder has no such files.
int makeNamelessFile(std::string const& folder, int permissions)
{
    const int descriptor =
        OpenDescriptorStream(folder.empty() ? "." : folder.c_str(), O_RDWR | O_TMPFILE, permissions);
    if (descriptor < 0 || access(openFileName(descriptor).c_str(), F_OK) == 0)
        return descriptor;
    close(descriptor);
    return -1;
}

// Readable by whom the old file is, and from the first moment by nobody else. The path is
// that of a file with a name.
int makeFileLike(std::string const& old, std::string& path)
{
    struct stat status;
    const bool isNew = stat(old.c_str(), &status) != 0;
    if (!isNew && !S_ISREG(status.st_mode)) {
        errno = EINVAL;
        return -1;
    }
    const int permissions = isNew ? 0666 : 0600;
    int descriptor = makeNamelessFile(std::filesystem::path(old).parent_path(), permissions);
    while (descriptor < 0) {
        path = nextTemporaryPath(old);
        descriptor = OpenDescriptorStream(path.c_str(), O_RDWR | O_CREAT | O_EXCL, permissions);
        if (descriptor < 0 && errno != EEXIST)
            return -1;
    }
    if (!isNew)
        takeOverRights(old, status, descriptor);
    return descriptor;
}

// A file without a name gets one beside the path.
bool giveName(int descriptor, std::string const& path, std::string& name)
{
    const std::string file = openFileName(descriptor);
    int linked;
    do {
        name = nextTemporaryPath(path);
        linked = linkat(AT_FDCWD, file.c_str(), AT_FDCWD, name.c_str(), AT_SYMLINK_FOLLOW);
    } while (linked != 0 && errno == EEXIST);
    return linked == 0;
}

// Some network folders cannot wait for their disk.
bool isOnDisk(FILE* file)
{
    return std::fflush(file) == 0 && std::ferror(file) == 0 &&
           (fdatasync(fileno(file)) == 0 || errno == EINVAL || errno == ENOSYS);
}

// The system frees the room of a file when nobody holds it any more. For a large one that takes as long as
// writing it, so a thread lets go of it.
class ReplacedFile
{
public:
    explicit ReplacedFile(std::string const& path) : descriptor(OpenDescriptorStream(path.c_str(), O_PATH)) {}
    ~ReplacedFile()
    {
        constexpr off_t largeSize = 1 << 20;
        struct stat status;
        if (descriptor >= 0 && fstat(descriptor, &status) == 0 && status.st_size >= largeSize)
            StartThread([file = descriptor] { close(file); });
        else if (descriptor >= 0)
            close(descriptor);
    }
    ReplacedFile(ReplacedFile const&) = delete;
    ReplacedFile& operator=(ReplacedFile const&) = delete;

private:
    int const descriptor;
};

void removeFile(std::string const& path)
{
    const int error = errno;
    unlink(path.c_str());
    errno = error;
}

}

FILE* OpenFileStream(const char* path, const char* mode)
{
    const OpenMode* const found = findMode(mode);
    const int descriptor = found ? OpenDescriptorStream(path, found->flags) : -1;
    if (descriptor < 0)
        return nullptr;
    const bool isOnlyRead = (found->flags & O_ACCMODE) == O_RDONLY;
    FILE* const file = mayOpen(descriptor, isOnlyRead) ? fdopen(descriptor, found->streamMode) : nullptr;
    if (!file) {
        const int error = errno;
        close(descriptor);
        errno = error;
    }
    return file;
}

int OpenDescriptorStream(const char* path, int flags, int permissions)
{
    if (IsInReach(path))
        return open(path, flags | O_CLOEXEC, permissions);
    errno = ETIMEDOUT;
    return -1;
}

FileReplacement::FileReplacement(const char* path)
{
    if (!IsInReach(path)) {
        errno = ETIMEDOUT;
        return;
    }
    this->path = linkedPath(path);
    const int descriptor = makeFileLike(this->path, temporaryPath);
    if (descriptor >= 0)
        openFile = fdopen(descriptor, "w+b");
}

FileReplacement::~FileReplacement()
{
    if (!openFile)
        return;
    std::fclose(openFile);
    if (!temporaryPath.empty())
        removeFile(temporaryPath);
}

bool FileReplacement::commit(std::function<bool()> const& mayReplace)
{
    if (!openFile)
        return false;
    const bool isWritten =
        isOnDisk(openFile) && (!temporaryPath.empty() || giveName(fileno(openFile), path, temporaryPath));
    const bool isClosed = std::fclose(std::exchange(openFile, nullptr)) == 0;
    if (isWritten && isClosed && takePlace(mayReplace))
        return true;
    removeFile(temporaryPath);
    return false;
}

bool FileReplacement::takePlace(std::function<bool()> const& mayReplace) const
{
    const ReplacedFile old(path);
    if (mayReplace && !mayReplace()) {
        errno = ECANCELED;
        return false;
    }
    return std::rename(temporaryPath.c_str(), path.c_str()) == 0;
}

void FileReplacement::settle() const
{
    const std::string folder = std::filesystem::path(path).parent_path();
    const int descriptor =
        OpenDescriptorStream(folder.empty() ? "." : folder.c_str(), O_RDONLY | O_DIRECTORY);
    if (descriptor < 0)
        return;
    fsync(descriptor);
    close(descriptor);
}

bool ReplaceFile(const char* path, std::string_view text)
{
    FileReplacement replacement(path);
    return replacement.file() &&
           std::fwrite(text.data(), 1, text.size(), replacement.file()) == text.size() &&
           replacement.commit();
}
