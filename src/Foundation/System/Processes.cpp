#include "Foundation/System/Processes.h"

#include "Containers/NArray.h"
#include "Foundation/EntryGuard.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Everlasting.h"
#include "Foundation/System/MainLoop.h"
#include "Foundation/TextResourceNames.h"
#include "Synaptor/Peers/Descriptor.h"

#include <cerrno>
#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>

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
    std::unique_ptr<MainLoop::Watcher> watcher;
    bool hasEnded = false;
};

using RunningCommands = NArray<RunningCommand*, DeletingCB<RunningCommand*>>;

// Those that still run when the program ends are left to themselves: the loop that watched them has gone.
RunningCommands& runningCommands()
{
    static Everlasting<RunningCommands> only;
    return *only;
}

// The process, or -1. The descriptors become its standard input, output and error; -1 leaves one as it is.
pid_t startShell(std::string const& command, int input, int output, int errors)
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
    pid_t process = -1;
    const int error = posix_spawn(&process, "/bin/sh", &actions, nullptr, arguments, environ);
    posix_spawn_file_actions_destroy(&actions);
    return error == 0 ? process : -1;
}

void watchErrors(pid_t process, Descriptor errors)
{
    ::fcntl(errors.get(), F_SETFL, O_NONBLOCK);
    auto command = std::make_unique<RunningCommand>(process, std::move(errors));
    if (MainLoop* const loop = GetMainLoop())
        command->watcher = loop->watch(command->errors.get(), [loop] { loop->postTickle(); });
    runningCommands().add(std::move(command));
}

pid_t startWatched(std::string const& command, int input, int output)
{
    Pipe errors;
    if (command.empty() || !errors.open())
        return -1;
    const pid_t process = startShell(command, input, output, errors.writeEnd.get());
    if (process >= 0)
        watchErrors(process, std::move(errors.readEnd));
    return process;
}

// One message for each pass, with the beginning of what the command wrote; the rest is dropped.
void reportErrors(RunningCommand& command)
{
    constexpr std::size_t mostReported = 255;
    constexpr int mostBlocks = 64; // of a command that never stops writing
    std::string text;
    char block[1024];
    ssize_t size = -1;
    for (int blocks = 0; blocks < mostBlocks; ++blocks) {
        size = ::read(command.errors.get(), block, sizeof block);
        if (size <= 0)
            break;
        text.append(block, std::min(std::size_t(size), mostReported - text.size()));
    }
    const bool isAtEnd = size == 0 || (size < 0 && errno != EAGAIN && errno != EINTR);
    if (!text.empty()) {
        NString message;
        message.setFromUTF8(text);
        ReportErrorToKernel(TextResource::processErrorOutput, command.process, message.getCString());
    }
    if (isAtEnd) {
        command.watcher.reset();
        command.errors.close();
    }
}

}

std::FILE* FEPopen(std::string const& command, char const* mode, pid_t* process)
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

int FERunCommand(std::string const& command, std::string_view input)
{
    Pipe words;
    const bool isGiven = input.empty() || (words.open() && ::write(words.writeEnd.get(), input.data(),
                                                                   input.size()) == ssize_t(input.size()));
    const pid_t process = isGiven ? startWatched(command, input.empty() ? -1 : words.readEnd.get(), -1) : -1;
    return process < 0 ? CommandNotStarted : process;
}

bool FEIsProcessAlive(pid_t process)
{
    int status;
    const pid_t changed = ::waitpid(process, &status, WNOHANG | WUNTRACED);
    if (changed < 0)
        return errno == EINTR;
    return changed == 0 || WIFSTOPPED(status);
}

void ServiceProcessPipes()
{
    // A report may open a dialog, whose idle passes come here again.
    static bool isRunning = false;
    const EntryGuard entry(isRunning);
    if (!entry)
        return;
    RunningCommands& commands = runningCommands();
    for (int i = commands.getSize() - 1; i >= 0; --i) {
        RunningCommand& command = *commands[i];
        command.hasEnded = command.hasEnded || !FEIsProcessAlive(command.process);
        if (command.errors)
            reportErrors(command);
        if (command.hasEnded && !command.errors)
            commands.removeIndex(i);
    }
}
