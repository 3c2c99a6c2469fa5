#include "QuorKernel/MaximaProcess.h"

#include "Foundation/System/AlgebraProgram.h"
#include "QuorKernel/LispTrees.h"

#include <algorithm>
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
    int in[2], out[2];
    if (::pipe2(in, O_CLOEXEC) != 0)
        return;
    Descriptor inputRead(in[0]), inputWrite(in[1]);
    if (::pipe2(out, O_CLOEXEC) != 0)
        return;
    Descriptor outputRead(out[0]), outputWrite(out[1]);
    const std::string name = AlgebraProgram(), saved = fileBeside(program.saved ? program.saved : "");
    isSaved = program.saved && name == usualProgram && ::access(saved.c_str(), X_OK) == 0;
    process = ::fork();
    if (process == 0) {
        ::prctl(PR_SET_PDEATHSIG, SIGKILL); // it ends with this kernel
        ::dup2(inputRead.get(), STDIN_FILENO);
        ::dup2(outputWrite.get(), STDOUT_FILENO);
        ::dup2(outputWrite.get(), STDERR_FILENO);
        ::close_range(3, ~0U, 0);
        // It runs maxima-init.mac where it starts, whoever has left that there.
        char const* const home = std::getenv("HOME");
        if ((!home || ::chdir(home) != 0) && ::chdir("/") != 0)
            ::_exit(127);
        if (isSaved) {
            ::setenv("GCL_MEM_MULTIPLE", "0.2", false); // of all memory, as maxima itself takes
            ::execl(saved.c_str(), saved.c_str(), nullptr);
        }
        ::execlp(name.c_str(), name.c_str(), "--very-quiet", nullptr);
        ::_exit(127);
    }
    input = std::move(inputWrite);
    output = std::move(outputRead);
    if (isSaved)
        return;
    std::string file;
    AppendLispString(file, fileBeside(program.file));
    if (!send(":lisp (progn (load " + file + ") (" + program.function + "))\n"))
        end();
}

void MaximaProcess::end()
{
    if (process > 0) {
        ::kill(process, SIGKILL);
        ::waitpid(process, nullptr, 0);
    }
    process = -1;
    input = Descriptor();
    output = Descriptor();
}

bool MaximaProcess::send(std::string_view text) const
{
    while (!text.empty()) {
        const ssize_t written = ::write(input.get(), text.data(), text.size());
        if (written < 0 && errno != EINTR)
            return false;
        text.remove_prefix(std::size_t(std::max<ssize_t>(written, 0)));
    }
    return true;
}

std::optional<std::string> MaximaProcess::receive()
{
    if (++looks % LooksBetweenMeasures == 0 && memoryOf(process) > largestMemory())
        return std::nullopt;
    pollfd waiting{output.get(), POLLIN, 0};
    if (::poll(&waiting, 1, WaitMilliseconds) <= 0)
        return std::string();
    std::string block(65536, '\0');
    const ssize_t size = ::read(output.get(), block.data(), block.size());
    if (size <= 0)
        return std::nullopt;
    block.resize(std::size_t(size));
    return block;
}
