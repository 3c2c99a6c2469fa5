#include "Synaptor/Peers/Launcher.h"

#include "Synaptor/Synaptor.h"

#include <charconv>
#include <csignal>
#include <cstdlib>
#include <cstring>
#include <fcntl.h>
#include <spawn.h>
#include <string>
#include <string_view>
#include <sys/prctl.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <unistd.h>
#include <vector>

namespace {

constexpr const char* LinkVariable = "SYNAPTOR_LINK";
constexpr const char* ParentVariable = "SYNAPTOR_PARENT"; // of a program that is not to outlive it
constexpr int ChildDescriptor = 3;

class SpawnSettings
{
public:
    SpawnSettings(int childSocket, int errors)
    {
        posix_spawn_file_actions_init(&actions);
        if (errors >= 0)
            posix_spawn_file_actions_adddup2(&actions, errors, STDERR_FILENO);
        posix_spawn_file_actions_adddup2(&actions, childSocket, ChildDescriptor);
        posix_spawn_file_actions_addopen(&actions, STDIN_FILENO, "/dev/null", O_RDONLY, 0);
        posix_spawn_file_actions_addclosefrom_np(&actions, ChildDescriptor + 1);

        sigset_t none, all;
        sigemptyset(&none);
        sigfillset(&all);
        posix_spawnattr_init(&attributes);
        posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF);
        posix_spawnattr_setsigmask(&attributes, &none);
        posix_spawnattr_setsigdefault(&attributes, &all);
    }
    ~SpawnSettings()
    {
        posix_spawn_file_actions_destroy(&actions);
        posix_spawnattr_destroy(&attributes);
    }
    SpawnSettings(SpawnSettings const&) = delete;

    posix_spawn_file_actions_t actions;
    posix_spawnattr_t attributes;
};

// The variables of this program, but for those that tell of a link.
class ChildEnvironment
{
public:
    explicit ChildEnvironment(bool endsWithParent)
        : own{std::string(LinkVariable) + "=" + std::to_string(ChildDescriptor)}
    {
        if (endsWithParent)
            own.push_back(std::string(ParentVariable) + "=" + std::to_string(getpid()));
        for (char** entry = environ; *entry; ++entry)
            if (!isOf(*entry, LinkVariable) && !isOf(*entry, ParentVariable))
                entries.push_back(*entry);
        for (std::string& entry : own)
            entries.push_back(entry.data());
        entries.push_back(nullptr);
    }

    std::vector<char*> entries;

private:
    static bool isOf(std::string_view entry, std::string_view name)
    {
        return entry.starts_with(name) && entry.substr(name.size()).starts_with('=');
    }

    std::vector<std::string> own;
};

void EndWithParent()
{
    const char* const parent = std::getenv(ParentVariable);
    if (parent && std::to_string(getppid()) == parent)
        prctl(PR_SET_PDEATHSIG, SIGTERM);
    unsetenv(ParentVariable);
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
    const SpawnSettings settings(childEnd.get(), errors);
    ChildEnvironment environment(errors >= 0);
    const int result = posix_spawnp(&process, words[0], &settings.actions, &settings.attributes, words.data(),
                                    environment.entries.data());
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
    EndWithParent();
    struct stat status;
    if (!isNumber || fstat(number, &status) != 0 || !S_ISSOCK(status.st_mode))
        return SYErrorArguments;
    fcntl(number, F_SETFD, FD_CLOEXEC);
    socket = Descriptor(number);
    return SYErrorNone;
}
