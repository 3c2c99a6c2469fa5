#include "Synaptor/Peers/Launcher.h"

#include "Synaptor/Synaptor.h"

#include <algorithm>
#include <cerrno>
#include <charconv>
#include <csignal>
#include <cstdlib>
#include <cstring>
#include <fcntl.h>
#include <string>
#include <string_view>
#include <sys/prctl.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>
#include <vector>

namespace {

constexpr const char* LinkVariable = "SYNAPTOR_LINK";
constexpr int ChildDescriptor = 3;

// The variables of this program, but for the one that tells of a link.
class ChildEnvironment
{
public:
    ChildEnvironment() : own(std::string(LinkVariable) + "=" + std::to_string(ChildDescriptor))
    {
        for (char** entry = environ; *entry; ++entry)
            if (!isOf(*entry, LinkVariable))
                entries.push_back(*entry);
        entries.push_back(own.data());
        entries.push_back(nullptr);
    }

    std::vector<char*> entries;

private:
    static bool isOf(std::string_view entry, std::string_view name)
    {
        return entry.starts_with(name) && entry.substr(name.size()).starts_with('=');
    }

    std::string own;
};

// Where the program may lie: in a folder of PATH, unless its name says where.
std::vector<std::string> PlacesOf(std::string const& name)
{
    const char* const path = std::getenv("PATH");
    if (!path || name.find('/') != name.npos)
        return {name};
    std::vector<std::string> places;
    for (std::string_view rest = path; !rest.empty();) {
        const std::size_t end = std::min(rest.find(':'), rest.size());
        places.push_back((end ? std::string(rest.substr(0, end)) : ".") + "/" + name);
        rest.remove_prefix(std::min(end + 1, rest.size()));
    }
    return places;
}

// The new process keeps it open.
bool PutAt(int descriptor, int place)
{
    return descriptor == place ? fcntl(place, F_SETFD, 0) == 0 : dup2(descriptor, place) == place;
}

// What the new process does until the program takes its place. It shares the memory of this one, so it asks
// the system alone.
void BecomeProgram(std::vector<std::string> const& places, char** words, char** variables, int childSocket,
                   int errors)
{
    if (errors >= 0 && (prctl(PR_SET_PDEATHSIG, SIGTERM) != 0 || !PutAt(errors, STDERR_FILENO)))
        return;
    if (!PutAt(childSocket, ChildDescriptor))
        return;
    const int nothing = open("/dev/null", O_RDONLY);
    if (nothing < 0 || !PutAt(nothing, STDIN_FILENO))
        return;
    closefrom(ChildDescriptor + 1);
    for (int number = 1; number < NSIG; ++number)
        signal(number, SIG_DFL);
    sigset_t none;
    sigemptyset(&none);
    sigprocmask(SIG_SETMASK, &none, nullptr);
    for (std::string const& place : places)
        if (execve(place.c_str(), words, variables) != 0 && errno != ENOENT && errno != ENOTDIR &&
            errno != EACCES)
            return;
}

// The system knows no other way to let a program end with this one, whatever language it is written in. 0, or
// the system's error.
int Spawn(char** words, char** variables, int childSocket, int errors, pid_t& process)
{
    const std::vector<std::string> places = PlacesOf(words[0]);
    sigset_t all, before;
    sigfillset(&all);
    pthread_sigmask(SIG_SETMASK, &all, &before); // no handler of ours runs in there
    volatile int error = 0;
    process = vfork();
    if (process == 0) {
        BecomeProgram(places, words, variables, childSocket, errors);
        error = errno;
        _exit(127);
    }
    if (process < 0)
        error = errno;
    else if (error != 0)
        waitpid(process, nullptr, 0);
    pthread_sigmask(SIG_SETMASK, &before, nullptr);
    return error;
}

}

int LaunchProgram(const char* command, int errors, Descriptor& socket, pid_t& process)
{
    const std::size_t length = std::strlen(command);
    std::string buffer(length + 1, 0);
    std::vector<char*> words(length + 1);
    const int count = SYStringToArgv(command, buffer.data(), words.data(), int(words.size()) - 1);
    if (count == 0)
        return SYErrorArguments;
    words[std::size_t(count)] = nullptr;

    int ends[2];
    if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0)
        return SYErrorLaunch;
    socket = Descriptor(ends[0]);
    const Descriptor childEnd(ends[1]);
    ChildEnvironment environment;
    const int result = Spawn(words.data(), environment.entries.data(), childEnd.get(), errors, process);
    return result == 0 ? SYErrorNone : SYErrorLaunch;
}

bool HasParentSocket()
{
    return std::getenv(LinkVariable) != nullptr;
}

int TakeParentSocket(Descriptor& socket)
{
    const char* const text = std::getenv(LinkVariable);
    if (!text)
        return SYErrorArguments;
    int number = -1;
    const char* const end = text + std::strlen(text);
    const bool isNumber = std::from_chars(text, end, number).ptr == end && number > STDERR_FILENO;
    unsetenv(LinkVariable);
    struct stat status;
    if (!isNumber || fstat(number, &status) != 0 || !S_ISSOCK(status.st_mode))
        return SYErrorArguments;
    fcntl(number, F_SETFD, FD_CLOEXEC);
    socket = Descriptor(number);
    return SYErrorNone;
}
