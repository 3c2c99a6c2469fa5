#include "Foundation/System/Signals.h"

#include "Foundation/Everlasting.h"
#include "Foundation/System/MainLoop.h"

#include <cerrno>
#include <csignal>
#include <fcntl.h>
#include <string>
#include <unistd.h>

namespace {

constexpr int signalCount = 65;

SignalHandler handlers[signalCount];
std::string notices[signalCount]; // made beforehand: the catcher may only write
int pipeToLoop = -1;
void (*quitProgram)();

void writeNotice(int signal)
{
    std::string const& notice = notices[signal];
    [[maybe_unused]] const ssize_t written = ::write(STDERR_FILENO, notice.data(), notice.size());
}

void catchSignal(int signal)
{
    const int error = errno;
    const char byte = char(signal);
    [[maybe_unused]] const ssize_t written = ::write(pipeToLoop, &byte, 1);
    errno = error;
}

// Returning would run the same instruction again.
void catchFault(int signal)
{
    writeNotice(signal);
    std::signal(signal, SIG_DFL);
    std::raise(signal);
}

void handleQuit(int signal)
{
    writeNotice(signal);
    quitProgram();
}

// A notice on a closed pipe, or on a terminal that stops background output, would raise the same signal
// again.
void ignoreSilently(int)
{}

void dispatchSignals(int descriptor)
{
    char signals[64];
    const ssize_t count = ::read(descriptor, signals, sizeof signals);
    for (ssize_t i = 0; i < count; ++i)
        if (SignalHandler const handler = handlers[int(signals[i])])
            handler(signals[i]);
}

// Never ended: the loop may be gone before the program is.
struct SignalWatch
{
    std::unique_ptr<MainLoop::Watcher> watcher;
};

// Signals arrive on the main loop as bytes in a pipe. A full pipe drops them rather than stop the catcher.
bool openPipeToLoop()
{
    MainLoop* const loop = GetMainLoop();
    int ends[2];
    if (!loop || ::pipe2(ends, O_CLOEXEC | O_NONBLOCK) != 0)
        return false;
    pipeToLoop = ends[1];
    Everlasting<SignalWatch>().watcher =
        loop->watch(ends[0], [descriptor = ends[0]] { dispatchSignals(descriptor); });
    return true;
}

bool setAction(int signal, SignalHandler action)
{
    struct sigaction request = {};
    request.sa_handler = action;
    request.sa_flags = SA_RESTART;
    return ::sigaction(signal, &request, nullptr) == 0;
}

}

void InstallSignalHandlers(char const* programName, void (*quit)())
{
    struct Signal
    {
        int number;
        char const* name;
        SignalHandler handler; // none for a fault
    };
    constexpr Signal signals[] = {
        {SIGBUS, "SIGBUS", nullptr},          {SIGSEGV, "SIGSEGV", nullptr},
        {SIGFPE, "SIGFPE", nullptr},          {SIGTTIN, "SIGTTIN", writeNotice},
        {SIGTTOU, "SIGTTOU", ignoreSilently}, {SIGPIPE, "SIGPIPE", ignoreSilently},
        {SIGINT, "SIGINT", handleQuit},       {SIGHUP, "SIGHUP", writeNotice},
    };
    quitProgram = quit;
    for (Signal const& signal : signals) {
        notices[signal.number] = std::string(programName) + " received a " + signal.name + " signal.\n";
        if (signal.handler)
            FESetSignalHandler(signal.number, signal.handler);
        else
            setAction(signal.number, catchFault);
    }
}

bool FESetSignalHandler(int signal, SignalHandler handler, SignalHandler* previous)
{
    if (signal < 1 || signal >= signalCount || (handler && pipeToLoop < 0 && !openPipeToLoop()))
        return false;
    if (!setAction(signal, handler ? catchSignal : SIG_DFL))
        return false;
    if (previous)
        *previous = handlers[signal];
    handlers[signal] = handler;
    return true;
}

bool FEResetSignalHandler(int signal, SignalHandler* previous)
{
    return FESetSignalHandler(signal, nullptr, previous);
}
