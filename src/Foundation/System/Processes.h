// Shell commands that the program starts and does not wait for. What they write to their standard error is
// reported as a message.
#pragma once

#include "Synaptor/Peers/Descriptor.h"

#include <cstdio>
#include <string>
#include <string_view>
#include <sys/types.h>

constexpr int ShellCommandNotStarted = -730;

// Runs the command and gives a stream to its standard input (mode "w") or from its standard output ("r"); the
// caller closes it. Null when the command could not be started; then the process is -1.
std::FILE* OpenShellCommand(std::string const& command, char const* mode, pid_t* process = nullptr);
// Runs the command without a stream: its process, or ShellCommandNotStarted. It has a session of its own,
// with all that it starts, and ends with the program. It may read a few words from its standard input, which
// nobody else sees; that stays open until the command is asked to end.
int RunShellCommand(std::string const& command, std::string_view input = {});
// To all that such a command has started, while it runs.
void SignalShellCommand(pid_t process, int signal);
// What such a command, or a program that is listened to, has written last to its standard error, also when it
// has ended.
std::string LastErrorOutput(pid_t process);

// The standard error of a program that somebody else starts. What is written there goes on to ours.
class ProgramErrors
{
public:
    ProgramErrors();
    int descriptor() const { return writeEnd.get(); } // -1 when there is none
    void listenTo(pid_t process);

private:
    Descriptor readEnd, writeEnd;
};
// At the end of the program: asks those that still run to end, and ends those that don't within a second.
void EndShellCommands();

// Asks without waiting; a process that ended is gone from then on.
bool IsProcessAlive(pid_t process);

// The idle task that reports what the commands wrote.
void ReportShellCommandErrors();
