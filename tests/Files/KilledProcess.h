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

// Runs the function in a process of its own, and the other one when that stands before its n-th call of the
// system.
template <class Run, class Act>
Killing actAtSystemCall(int n, Run run, Act act)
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
    act(child);
    waitpid(child, &status, 0);
    return Killing::Killed;
}

template <class Run>
Killing killAtSystemCall(int n, Run run)
{
    return actAtSystemCall(n, run, [](pid_t child) { kill(child, SIGKILL); });
}

}
