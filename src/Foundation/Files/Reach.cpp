#include "Foundation/Files/Reach.h"

#include "Foundation/Everlasting.h"
#include "Foundation/Files/FileCalls.h"
#include "Foundation/System/ThreadWork.h"

#include <algorithm>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>
#include <vector>

namespace {

using Answer = std::shared_future<void>;

struct OpenQuestion
{
    std::string path;
    Answer answer;
};

std::vector<OpenQuestion>& openQuestions()
{
    static Everlasting<std::vector<OpenQuestion>> only;
    std::erase_if(*only, [](OpenQuestion const& question) { return IsReady(question.answer); });
    return *only;
}

// The system may remember what a file is without asking the disk; to open it does ask.
void askDisk(std::string const& path)
{
    struct stat status;
    if (stat(path.c_str(), &status) != 0 || !(S_ISREG(status.st_mode) || S_ISDIR(status.st_mode)))
        return;
    if (const int descriptor = FEOpenDescriptor(path.c_str(), O_RDONLY); descriptor >= 0)
        close(descriptor);
}

constexpr std::chrono::seconds Patience(2);

}

bool IsInReach(std::string const& path)
{
    std::vector<OpenQuestion>& open = openQuestions();
    if (std::ranges::find(open, path, &OpenQuestion::path) != open.end())
        return false;
    // The next ones mostly lie on the same disk.
    constexpr std::chrono::milliseconds laterPatience(100);
    Answer answer = CallOnThread([path, ask = DiskQuestion()] { ask(path); });
    if (IsReady(answer, open.empty() ? Patience : laterPatience))
        return true;
    open.push_back({path, std::move(answer)});
    return false;
}

bool EndsSoon(std::function<void()> look)
{
    return IsReady(CallOnThread(std::move(look)), Patience);
}

std::function<void(std::string const& path)>& DiskQuestion()
{
    static Everlasting<std::function<void(std::string const& path)>> only(askDisk);
    return *only;
}
