#include "Foundation/System/Processes.h"

#include "Containers/Array.h"
#include "Foundation/EntryGuard.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Everlasting.h"
#include "Foundation/System/MainLoop.h"
#include "Foundation/TextResourceNames.h"

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <csignal>
#include <fcntl.h>
#include <map>
#include <poll.h>
#include <spawn.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

namespace {

// Neither end reaches any other command that is started meanwhile.
struct Pipe
{
    Descriptor readEnd, writeEnd;

    bool open()
    {
        int ends[2];
        if (::pipe2(ends, O_CLOEXEC) != 0)
            return false;
        readEnd = Descriptor(ends[0]);
        writeEnd = Descriptor(ends[1]);
        return true;
    }
};

// A command whose standard error is read. What it left in the background may write there after its end.
struct RunningCommand
{
    pid_t process;
    Descriptor errors; // open until everybody has closed it
    Descriptor input;  // what we write; only of those that have a session of their own
    bool hasSession;
    bool passesOn; // what it writes, instead of having it reported
    std::unique_ptr<MainLoop::Watcher> watcher;
    Descriptor end; // readable once the process has ended, which may be long after its errors have
    std::unique_ptr<MainLoop::Watcher> endWatcher;
    std::string unreported; // the beginning of what it wrote since the last report
    bool hasEnded = false;
};

// With all that it has started, if it has a session: until then no other process gets its number.
bool stillRuns(RunningCommand& command)
{
    const auto isLeft = [&] {
        return IsProcessAlive(command.process) || (command.hasSession && ::kill(-command.process, 0) == 0);
    };
    command.hasEnded = command.hasEnded || !isLeft();
    return !command.hasEnded;
}

using RunningCommands = Array<RunningCommand*, OwningPolicy<RunningCommand*>>;

// Streams are left to themselves when the program ends: the loop that watched them has gone.
RunningCommands& runningCommands()
{
    static Everlasting<RunningCommands> only;
    return *only;
}

std::map<pid_t, std::string>& lastWords()
{
    static Everlasting<std::map<pid_t, std::string>> only;
    return *only;
}

// The process, or -1. The descriptors become its standard input, output and error; -1 leaves one as it is.
pid_t startShell(std::string const& command, int input, int output, int errors, bool hasSession)
{
    posix_spawn_file_actions_t actions;
    if (posix_spawn_file_actions_init(&actions) != 0)
        return -1;
    const int descriptors[] = {input, output, errors};
    for (int standard = 0; standard < 3; ++standard)
        if (descriptors[standard] >= 0)
            posix_spawn_file_actions_adddup2(&actions, descriptors[standard], standard);
    posix_spawn_file_actions_addclosefrom_np(&actions, 3);

    char shell[] = "sh", option[] = "-c";
    std::string text = command;
    char* const arguments[] = {shell, option, text.data(), nullptr};
    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    posix_spawnattr_setflags(&attributes, hasSession ? POSIX_SPAWN_SETSID : 0);
    pid_t process = -1;
    const int error = posix_spawn(&process, "/bin/sh", &actions, &attributes, arguments, environ);
    posix_spawnattr_destroy(&attributes);
    posix_spawn_file_actions_destroy(&actions);
    return error == 0 ? process : -1;
}

// Whole lines, but of one that is too long by itself.
void keepLastWords(pid_t process, std::string_view written)
{
    constexpr std::size_t mostKept = 300;
    std::string& kept = lastWords()[process];
    kept += written;
    if (kept.size() <= mostKept)
        return;
    kept.erase(0, kept.size() - mostKept);
    if (const std::size_t line = kept.find('\n'); line < kept.size() - 1)
        kept.erase(0, line + 1);
}

// Nobody waits here for a reader who does not read.
void passOn(std::string_view written)
{
    pollfd ours{STDERR_FILENO, POLLOUT, 0};
    if (::poll(&ours, 1, 0) > 0 && (ours.revents & POLLOUT))
        (void)!::write(STDERR_FILENO, written.data(), written.size());
}

void readErrors(RunningCommand& command)
{
    constexpr std::size_t mostReported = 255;
    constexpr int mostBlocks = 64; // of a command that never stops writing
    char block[1024];
    ssize_t size = -1;
    for (int blocks = 0; blocks < mostBlocks; ++blocks) {
        size = ::read(command.errors.get(), block, sizeof block);
        if (size <= 0)
            break;
        const std::string_view written(block, std::size_t(size));
        if (command.passesOn)
            passOn(written);
        else
            command.unreported += written.substr(0, mostReported - command.unreported.size());
        if (command.passesOn || command.hasSession)
            keepLastWords(command.process, written);
    }
    if (size == 0 || (size < 0 && errno != EAGAIN && errno != EINTR)) {
        command.watcher.reset();
        command.errors.close();
    }
}

// They are read as they come, even while a dialog keeps them from being reported.
void watchErrors(pid_t process, Descriptor errors, Descriptor input, bool hasSession, bool passesOn = false)
{
    ::fcntl(errors.get(), F_SETFL, O_NONBLOCK);
    auto command =
        std::make_unique<RunningCommand>(process, std::move(errors), std::move(input), hasSession, passesOn);
    if (MainLoop* const loop = GetMainLoop()) {
        command->watcher = loop->watch(command->errors.get(), [loop, command = command.get()] {
            loop->requestIdlePass();
            readErrors(*command);
        });
        command->end = Descriptor(int(::syscall(SYS_pidfd_open, process, 0)));
        if (command->end)
            command->endWatcher = loop->watch(command->end.get(), [loop, command = command.get()] {
                loop->requestIdlePass();
                command->endWatcher.reset();
            });
    }
    runningCommands().add(std::move(command));
}

pid_t startWatched(std::string const& command, int input, int output)
{
    Pipe errors;
    if (command.empty() || !errors.open())
        return -1;
    const pid_t process = startShell(command, input, output, errors.writeEnd.get(), false);
    if (process >= 0)
        watchErrors(process, std::move(errors.readEnd), {}, false);
    return process;
}

}

std::FILE* OpenShellCommand(std::string const& command, char const* mode, pid_t* process)
{
    Pipe data;
    const bool writes = *mode == 'w';
    const pid_t started = !data.open() ? -1
                          : writes     ? startWatched(command, data.readEnd.get(), -1)
                                       : startWatched(command, -1, data.writeEnd.get());
    if (process)
        *process = started;
    if (started < 0)
        return nullptr;
    Descriptor& ours = writes ? data.writeEnd : data.readEnd;
    std::FILE* const stream = ::fdopen(ours.get(), writes ? "w" : "r");
    if (stream)
        ours.detach();
    return stream;
}

int RunShellCommand(std::string const& command, std::string_view input)
{
    Pipe words, errors;
    const bool isGiven =
        words.open() && ::write(words.writeEnd.get(), input.data(), input.size()) == ssize_t(input.size());
    if (command.empty() || !isGiven || !errors.open())
        return ShellCommandNotStarted;
    const pid_t process = startShell(command, words.readEnd.get(), -1, errors.writeEnd.get(), true);
    if (process < 0)
        return ShellCommandNotStarted;
    lastWords().erase(process); // of an older one
    watchErrors(process, std::move(errors.readEnd), std::move(words.writeEnd), true);
    return process;
}

void SignalShellCommand(pid_t process, int signal)
{
    for (RunningCommand* const command : runningCommands()) {
        if (command->process != process || !command->hasSession || !stillRuns(*command))
            continue;
        command->input.close();
        ::kill(-process, signal);
    }
}

std::string LastErrorOutput(pid_t process)
{
    for (RunningCommand* const command : runningCommands())
        if (command->process == process && command->errors)
            readErrors(*command);
    auto const found = lastWords().find(process);
    return found == lastWords().end() ? std::string() : found->second;
}

ProgramErrors::ProgramErrors()
{
    Pipe errors;
    if (!errors.open())
        return;
    readEnd = std::move(errors.readEnd);
    writeEnd = std::move(errors.writeEnd);
}

void ProgramErrors::listenTo(pid_t process)
{
    writeEnd.close();
    if (!readEnd)
        return;
    lastWords().erase(process); // of an older one
    watchErrors(process, std::move(readEnd), {}, false, true);
}

void EndShellCommands()
{
    using namespace std::chrono_literals;
    const auto end = std::chrono::steady_clock::now() + 1s;
    const auto signalAll = [](int signal) {
        for (RunningCommand* const command : runningCommands())
            SignalShellCommand(command->process, signal);
    };
    const auto isAnyLeft = [] {
        return std::ranges::any_of(runningCommands(), [](RunningCommand* command) {
            return command->hasSession && stillRuns(*command);
        });
    };
    signalAll(SIGTERM);
    while (isAnyLeft() && std::chrono::steady_clock::now() < end)
        std::this_thread::sleep_for(5ms);
    signalAll(SIGKILL);
}

bool IsProcessAlive(pid_t process)
{
    int status;
    const pid_t changed = ::waitpid(process, &status, WNOHANG | WUNTRACED);
    if (changed < 0)
        return errno == EINTR;
    return changed == 0 || WIFSTOPPED(status);
}

void ReportShellCommandErrors()
{
    // A report may open a dialog, whose idle passes come here again.
    static bool isRunning = false;
    const EntryGuard entry(isRunning);
    if (!entry)
        return;
    RunningCommands& commands = runningCommands();
    for (int i = commands.getSize() - 1; i >= 0; --i) {
        RunningCommand& command = *commands[i];
        if (command.errors)
            readErrors(command);
        if (!command.unreported.empty())
            ReportErrorOfObject(TextResource::processErrorOutput, command.process,
                                std::exchange(command.unreported, {}));
        if (!stillRuns(command) && !command.errors)
            commands.removeIndex(i);
    }
}
