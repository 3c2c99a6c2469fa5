#include "Foundation/Files/Reach.h"

#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/Everlasting.h"
#include "Foundation/Files/FileCalls.h"
#include "Foundation/Files/Mounts.h"
#include "Foundation/System/ThreadWork.h"

#include <fcntl.h>
#include <map>
#include <unistd.h>

namespace {

using Answer = std::shared_future<void>;

// By the disk that has not answered yet.
std::map<std::string, Answer>& openQuestions()
{
    static Everlasting<std::map<std::string, Answer>> only;
    std::erase_if(*only, [](auto const& question) { return IsReady(question.second); });
    return *only;
}

// The system may remember what a file is without asking the disk; to open it does ask.
void openFile(std::string const& path)
{
    struct stat status;
    if (stat(path.c_str(), &status) != 0 || !(S_ISREG(status.st_mode) || S_ISDIR(status.st_mode)))
        return;
    if (const int descriptor = OpenDescriptorStream(path.c_str(), O_RDONLY); descriptor >= 0)
        close(descriptor);
}

bool isMainThread()
{
    static thread_local const bool isMain = gettid() == getpid();
    return isMain;
}

// Empty where nobody need wait: for the disks of this computer.
std::string diskToWaitFor(std::string const& path)
{
    return DiskOfTests() ? "/" : MountOfOthers(path);
}

constexpr std::chrono::seconds Patience(2);

bool endsSoon(std::string const& disk, std::function<void()> look)
{
    std::map<std::string, Answer>& open = openQuestions();
    if (open.contains(disk))
        return false;
    Answer answer = CallOnThread([look = std::move(look), wait = DiskOfTests()] {
        if (wait)
            wait();
        look();
    });
    if (IsReady(answer, Patience))
        return true;
    open.emplace(disk, std::move(answer));
    return false;
}

}

bool IsInReach(std::string const& path)
{
    const std::string disk = isMainThread() ? diskToWaitFor(path) : std::string();
    return disk.empty() || endsSoon(disk, [path] { openFile(path); });
}

bool EndsSoon(std::function<void()> look)
{
    return IsReady(CallOnThread(std::move(look)), Patience);
}

bool EndsSoon(std::string const& path, std::function<void()> look)
{
    const std::string disk = isMainThread() && IsStartupComplete() ? diskToWaitFor(path) : std::string();
    if (!disk.empty())
        return endsSoon(disk, std::move(look));
    look();
    return true;
}

std::optional<struct stat> StatusOfFile(std::string const& path)
{
    return AskDisk(path, [path] {
        struct stat status;
        return stat(path.c_str(), &status) == 0 ? std::optional(status) : std::nullopt;
    });
}

std::function<void()>& DiskOfTests()
{
    static Everlasting<std::function<void()>> only;
    return *only;
}
