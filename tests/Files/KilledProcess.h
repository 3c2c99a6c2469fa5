// What a file holds when the program is killed on the way.
#pragma once

#include <csignal>
#include <sys/ptrace.h>
#include <sys/wait.h>
#include <unistd.h>

namespace test {

enum class Killing
{
    Killed,
    Ended,  // before it came to that call
    Refused // this machine lets nobody watch processes
};

// Runs the function in a process of its own, which is killed before its n-th call of the system.
template <class Run>
Killing killAtSystemCall(int n, Run run)
{
    const pid_t child = fork();
    if (child == 0) {
        if (ptrace(PTRACE_TRACEME, 0, nullptr, nullptr) != 0)
            _exit(1);
        raise(SIGSTOP);
        run();
        _exit(0);
    }
    int status = 0;
    waitpid(child, &status, 0);
    if (!WIFSTOPPED(status))
        return Killing::Refused;
    // Each call stops the process twice, before and behind it.
    for (int stops = 0; stops < 2 * n - 1 && WIFSTOPPED(status); ++stops) {
        ptrace(PTRACE_SYSCALL, child, nullptr, nullptr);
        waitpid(child, &status, 0);
    }
    if (!WIFSTOPPED(status))
        return Killing::Ended;
    kill(child, SIGKILL);
    waitpid(child, &status, 0);
    return Killing::Killed;
}

}
