#include "Files/FileText.h"

#include "Foundation/Files/FileCalls.h"
#include "Foundation/Files/Reach.h"
#include "Foundation/System/MachineMemory.h"
#include "Foundation/System/Threads.h"

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <fcntl.h>
#include <filesystem>
#include <memory>
#include <new>
#include <sys/file.h>
#include <sys/stat.h>
#include <thread>
#include <unistd.h>
#include <vector>

namespace {

// For the padding of stored texts, which then need not move.
constexpr std::size_t RoomBehindText = 64;

const FileWriting Overtaken = {.error = ECANCELED, .isMade = true, .isOvertaken = true};

struct CloseFile
{
    void operator()(FILE* file) const { std::fclose(file); }
};
using FileHandle = std::unique_ptr<FILE, CloseFile>;

FileStamp stampOf(struct stat const& status)
{
    constexpr std::int64_t perSecond = 1'000'000'000;
    return {std::uint64_t(status.st_dev), std::uint64_t(status.st_ino), std::int64_t(status.st_size),
            status.st_mtim.tv_sec * perSecond + status.st_mtim.tv_nsec};
}

FileStamp stampOf(int descriptor)
{
    struct stat status;
    return fstat(descriptor, &status) == 0 ? stampOf(status) : FileStamp();
}

bool isWritten(FILE* file, std::string_view text)
{
    return std::fwrite(text.data(), 1, text.size(), file) == text.size() && std::fflush(file) == 0;
}

bool isOnDisk(int descriptor)
{
    return fdatasync(descriptor) == 0 || errno == EINVAL || errno == ENOSYS;
}

bool mayAccess(std::filesystem::path const& path, int mode)
{
    return faccessat(AT_FDCWD, path.empty() ? "." : path.c_str(), mode, AT_EACCESS) == 0;
}

// A single file that another place lends, as containers have them, stays where it is.
bool isMountPoint(std::string const& path)
{
    struct statx facts;
    return statx(AT_FDCWD, path.c_str(), 0, STATX_BASIC_STATS, &facts) == 0 &&
           facts.stx_attributes & STATX_ATTR_MOUNT_ROOT;
}

// The user may own a file of a group that he does not belong to, and give it to no new one.
bool takesGroupAway(std::string const& path, int descriptor)
{
    struct stat old, made;
    return stat(path.c_str(), &old) == 0 && (old.st_mode & S_IRWXG) && fstat(descriptor, &made) == 0 &&
           made.st_gid != old.st_gid;
}

// One that was given up may still be writing over the file: its text must not come behind a later one. Files
// on some networks have no locks.
void waitForOthers(int descriptor, std::atomic<bool> const& isGivenUp)
{
    while (flock(descriptor, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK && !isGivenUp)
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
}

// So that writing cannot fail for want of room.
int reserveRoom(int descriptor, std::int64_t size, std::size_t wanted)
{
    if (std::int64_t(wanted) <= size)
        return 0;
    const int error = posix_fallocate(descriptor, size, std::int64_t(wanted) - size);
    if (error)
        (void)!ftruncate(descriptor, size);
    return error;
}

}

FileText ReadFileText(std::string const& path)
{
    FileText read;
    const FileHandle file(OpenFileStream(path.c_str(), "rb"));
    if (!file) {
        read.error = errno;
        return read;
    }
    read.stamp = stampOf(fileno(file.get()));
    // To go on would end the program, with all that is open.
    if (std::size_t(read.stamp.size) > MachineMemory()) {
        read.error = EFBIG;
        return read;
    }
    try {
        read.text.reserve(std::size_t(read.stamp.size) + RoomBehindText);
        // A block that stays in the processor's cache costs less than a text full of zeros to read into.
        std::vector<char> block(std::size_t(1) << 18);
        while (const std::size_t length = std::fread(block.data(), 1, block.size(), file.get()))
            read.text.append(block.data(), length);
    } catch (std::bad_alloc const&) { // on a thread, too, it would end the program
        return {.error = ENOMEM, .stamp = read.stamp};
    }
    if (std::ferror(file.get()))
        read.error = errno;
    return read;
}

FileStamp StampOfFile(std::string const& path)
{
    const std::optional<struct stat> status = StatusOfFile(path);
    return status ? stampOf(*status) : FileStamp();
}

void FollowFiles(std::vector<FileVersion> known, GoneFile gone, std::atomic<bool>& isLooking,
                 void (*changed)())
{
    if (known.empty() || isLooking.exchange(true))
        return;
    StartThread([known = std::move(known), gone, &isLooking, changed] {
        const bool isChanged = std::ranges::any_of(known, [gone](FileVersion const& version) {
            const FileStamp now = StampOfFile(version.path);
            return now != version.stamp &&
                   (now != FileStamp() || (gone == GoneFile::IsChanged && IsInReach(version.path)));
        });
        isLooking = false;
        if (isChanged)
            CallOnMainThread(changed);
    });
}

bool RepairLineEnds(std::string& text)
{
    constexpr std::string_view TestLine = "NotebookFileLineBreakTest";
    constexpr std::size_t SearchedLength = 3000, LongestLineEnd = 2;
    const std::string_view beginning = std::string_view(text).substr(0, SearchedLength);
    const std::size_t first = beginning.find(TestLine), start = first + TestLine.size();
    const std::size_t second = first == beginning.npos ? first : beginning.find(TestLine, start);
    if (second == beginning.npos)
        return false;
    const std::string between(beginning.substr(start, second - start));
    if (between.size() <= LongestLineEnd || between.find_first_of("\r\n") == between.npos)
        return false;
    std::string repaired;
    repaired.reserve(text.size() + RoomBehindText);
    std::size_t at = 0;
    for (std::size_t found; (found = text.find(between, at)) != text.npos; at = found + between.size())
        repaired.append(text, at, found - at).append(1, '\n');
    text = std::move(repaired.append(text, at));
    return true;
}

FileWriting ReplaceFileText(std::string const& path, std::string_view text,
                            std::atomic<bool> const& isGivenUp, std::optional<FileStamp> const& examined)
{
    FileReplacement replacement(path.c_str());
    FILE* const file = replacement.file();
    if (!file)
        return {.error = errno};
    if (takesGroupAway(path, fileno(file)))
        return OverwriteFileText(path, text, isGivenUp, examined);
    if (!isWritten(file, text))
        return {.error = errno, .isMade = true};
    const FileStamp stamp = stampOf(fileno(file));
    bool isOvertaken = false;
    const auto mayReplace = [&] {
        isOvertaken = examined && StampOfFile(path) != *examined;
        return !isGivenUp && !isOvertaken;
    };
    if (replacement.commit(mayReplace)) {
        replacement.settle();
        return {.isMade = true, .stamp = stamp};
    }
    if (isOvertaken)
        return Overtaken;
    constexpr int refusals[] = {EPERM, EACCES, EBUSY, EXDEV};
    const int error = errno;
    return std::ranges::find(refusals, error) == std::end(refusals)
               ? FileWriting{.error = error, .isMade = true}
               : OverwriteFileText(path, text, isGivenUp, examined);
}

FileWriting OverwriteFileText(std::string const& path, std::string_view text,
                              std::atomic<bool> const& isGivenUp, std::optional<FileStamp> const& examined)
{
    const FileHandle file(OpenFileStream(path.c_str(), "r+b"));
    if (!file)
        return {.error = errno};
    const int descriptor = fileno(file.get());
    waitForOthers(descriptor, isGivenUp);
    if (isGivenUp)
        return {.error = ECANCELED, .isMade = true};
    if (examined && stampOf(descriptor) != *examined)
        return Overtaken;
    if (const int error = reserveRoom(descriptor, stampOf(descriptor).size, text.size()))
        return {.error = error, .isMade = true};
    if (!isWritten(file.get(), text) || ftruncate(descriptor, std::int64_t(text.size())) != 0 ||
        !isOnDisk(descriptor))
        return {.error = errno, .isMade = true, .stamp = stampOf(descriptor)};
    return {.isMade = true, .stamp = stampOf(descriptor)};
}

// What nobody can write a document to, whatever rights he has.
static int errorOfPlace(std::string const& path, struct stat const& status)
{
    if (!S_ISREG(status.st_mode))
        return S_ISDIR(status.st_mode) ? EISDIR : EOPNOTSUPP;
    return !mayAccess(path, W_OK) && errno == EROFS ? EROFS : 0;
}

SaveTarget ExamineSaveTarget(std::string const& path, FileStamp const& known)
{
    std::error_code error;
    const std::filesystem::path real = std::filesystem::weakly_canonical(path, error);
    const std::filesystem::path folder = (error ? std::filesystem::path(path) : real).parent_path();
    SaveTarget target;
    target.hasFolder = mayAccess(folder, F_OK) || errno != ENOENT;
    target.isFolderReadable = mayAccess(folder, R_OK);
    target.takesNewFiles = mayAccess(folder, W_OK | X_OK);
    struct stat status;
    if (stat(path.c_str(), &status) != 0) {
        target.error = errno == ENOENT || errno == ENOTDIR ? 0 : errno;
        return target;
    }
    target.error = errorOfPlace(path, status);
    target.exists = true;
    target.isWritable = mayAccess(path, W_OK);
    const bool keepsOwner = status.st_uid == geteuid() || geteuid() == 0;
    target.isReplaceable = status.st_nlink == 1 && keepsOwner && !isMountPoint(path);
    target.stamp = stampOf(status);
    target.isOwnFile = target.stamp.device == known.device && target.stamp.file == known.file;
    return target;
}
