#include "QuorKernel/MaximaProcess.h"

#include "Foundation/System/AlgebraProgram.h"
#include "QuorKernel/LispTrees.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <csignal>
#include <cstdlib>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <poll.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

constexpr int WaitMilliseconds = 5;
constexpr int LooksBetweenMeasures = 20;

std::string fileBeside(char const* name)
{
    std::error_code error;
    return std::filesystem::read_symlink("/proc/self/exe", error).parent_path() / "SystemFiles/Algebra" /
           name;
}

struct Pipe
{
    Descriptor read, write;
    Pipe()
    {
        int ends[2];
        if (::pipe2(ends, O_CLOEXEC) == 0) {
            read = Descriptor(ends[0]);
            write = Descriptor(ends[1]);
        }
    }
};

bool writeAll(Descriptor const& file, std::string_view text)
{
    while (!text.empty()) {
        const ssize_t written = ::write(file.get(), text.data(), text.size());
        if (written < 0 && errno != EINTR)
            return false;
        text.remove_prefix(std::size_t(std::max<ssize_t>(written, 0)));
    }
    return true;
}

std::string readArrived(pollfd const& source)
{
    if (source.revents == 0)
        return {};
    std::string block(65536, '\0');
    block.resize(std::size_t(std::max<ssize_t>(::read(source.fd, block.data(), block.size()), 0)));
    return block;
}

constexpr std::string_view usualProgram = "maxima"; // of which there is a saved one

// What a process holds in memory, in bytes.
double memoryOf(pid_t process)
{
    std::ifstream file("/proc/" + std::to_string(process) + "/statm");
    double size = 0, resident = 0;
    file >> size >> resident;
    return resident * double(sysconf(_SC_PAGESIZE));
}

double largestMemory()
{
    return 0.4 * double(sysconf(_SC_PHYS_PAGES)) * double(sysconf(_SC_PAGESIZE));
}

}

// Somebody else may have ended it meanwhile.
bool MaximaProcess::isRunning()
{
    if (process > 0 && ::waitpid(process, nullptr, WNOHANG) == process)
        process = -1;
    return process > 0;
}

void MaximaProcess::interrupt() const
{
    if (process > 0)
        ::kill(process, SIGINT);
}

void MaximaProcess::remind() const
{
    if (isSaved)
        interrupt();
}

void MaximaProcess::start()
{
    if (isRunning() || !IsAlgebraInstalled())
        return;
    Pipe begin, request, answer, print;
    if (!begin.write || !request.write || !answer.write || !print.write)
        return;
    const std::string name = AlgebraProgram(), saved = fileBeside(program.saved ? program.saved : "");
    isSaved = program.saved && name == usualProgram && ::access(saved.c_str(), X_OK) == 0;
    std::string firstLine;
    if (!isSaved) {
        firstLine = ":lisp (progn (load ";
        AppendLispString(firstLine, fileBeside(program.file));
        firstLine += ") (" + std::string(program.function) + "))\n";
    }
    if (!writeAll(begin.write, firstLine))
        return;
    process = ::fork();
    if (process == 0) {
        ::prctl(PR_SET_PDEATHSIG, SIGKILL); // it ends with this kernel
        // Whatever reads the standard input finds its end there: nobody types, and no request is lost to it.
        std::array descriptors = {begin.read.get(), print.write.get(), print.write.get(), request.read.get(),
                                  answer.write.get()};
        constexpr int count = descriptors.size();
        for (int& each : descriptors)
            each = ::fcntl(each, F_DUPFD, count);
        for (int i = 0; i < count; ++i)
            ::dup2(descriptors[std::size_t(i)], i);
        ::close_range(count, ~0U, 0);
        // It runs maxima-init.mac where it starts, whoever has left that there.
        char const* const home = std::getenv("HOME");
        if ((!home || ::chdir(home) != 0) && ::chdir("/") != 0)
            ::_exit(127);
        if (isSaved) {
            // Of all memory. Maxima takes twice as much, and is no faster.
            ::setenv("GCL_MEM_MULTIPLE", "0.1", false);
            ::execl(saved.c_str(), saved.c_str(), nullptr);
        }
        ::execlp(name.c_str(), name.c_str(), "--very-quiet", nullptr);
        ::_exit(127);
    }
    requests = std::move(request.write);
    answers = std::move(answer.read);
    printed = std::move(print.read);
}

void MaximaProcess::end()
{
    if (process > 0) {
        ::kill(process, SIGKILL);
        ::waitpid(process, nullptr, 0);
    }
    process = -1;
    requests = Descriptor();
    answers = Descriptor();
    printed = Descriptor();
}

bool MaximaProcess::send(std::string_view text) const
{
    return writeAll(requests, text);
}

// What it has started may live on, and keeps the pipes open.
std::optional<MaximaProcess::Written> MaximaProcess::receive()
{
    if (++looks % LooksBetweenMeasures == 0 && memoryOf(process) > largestMemory())
        return std::nullopt;
    const bool hasEnded = !isRunning();
    std::array<pollfd, 2> waiting{{{answers.get(), POLLIN, 0}, {printed.get(), POLLIN, 0}}};
    ::poll(waiting.data(), waiting.size(), WaitMilliseconds);
    Written written{readArrived(waiting[0]), readArrived(waiting[1])};
    if (hasEnded && written.answers.empty() && written.printed.empty())
        return std::nullopt;
    return written;
}
