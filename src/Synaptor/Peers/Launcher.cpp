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
#include <sys/socket.h>
#include <sys/stat.h>
#include <vector>

namespace {

constexpr const char* LinkVariable = "SYNAPTOR_LINK";
constexpr int ChildDescriptor = 3;

class SpawnSettings
{
public:
    explicit SpawnSettings(int childSocket)
    {
        posix_spawn_file_actions_init(&actions);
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

std::vector<char*> ChildEnvironment(std::string& linkEntry)
{
    linkEntry = std::string(LinkVariable) + "=" + std::to_string(ChildDescriptor);
    const std::string_view name = std::string_view(linkEntry).substr(0, std::strlen(LinkVariable) + 1);
    std::vector<char*> entries;
    for (char** entry = environ; *entry; ++entry)
        if (!std::string_view(*entry).starts_with(name))
            entries.push_back(*entry);
    entries.push_back(linkEntry.data());
    entries.push_back(nullptr);
    return entries;
}

}

int LaunchProgram(const char* command, Descriptor& socket, pid_t& process)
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
    const SpawnSettings settings(childEnd.get());
    std::string linkEntry;
    std::vector<char*> environment = ChildEnvironment(linkEntry);
    const int result = posix_spawnp(&process, words[0], &settings.actions, &settings.attributes, words.data(),
                                    environment.data());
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
