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
int pipeToLoop = -1, pipeFromCatcher = -1;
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
    int ends[2];
    if (::pipe2(ends, O_CLOEXEC | O_NONBLOCK) != 0)
        return false;
    pipeFromCatcher = ends[0];
    pipeToLoop = ends[1];
    DispatchSignalsOn(GetMainLoop());
    return true;
}

bool setAction(int signal, SignalHandler action)
{
    struct sigaction request = {};
    request.sa_handler = action;
    request.sa_flags = SA_RESTART | SA_ONSTACK;
    return ::sigaction(signal, &request, nullptr) == 0;
}

// A fault may be a stack that is used up: its notice is written from another one.
void makeStackForFaults()
{
    alignas(16) static char room[64 * 1024];
    stack_t stack = {};
    stack.ss_sp = room;
    stack.ss_size = sizeof room;
    ::sigaltstack(&stack, nullptr);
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
        {SIGINT, "SIGINT", handleQuit},       {SIGTERM, "SIGTERM", handleQuit},
        {SIGHUP, "SIGHUP", writeNotice},      {SIGXFSZ, "SIGXFSZ", ignoreSilently},
    };
    quitProgram = quit;
    makeStackForFaults();
    for (Signal const& signal : signals) {
        notices[signal.number] = std::string(programName) + " received a " + signal.name + " signal.\n";
        if (signal.handler)
            SetSignalHandler(signal.number, signal.handler);
        else
            setAction(signal.number, catchFault);
    }
}

bool SetSignalHandler(int signal, SignalHandler handler, SignalHandler* previous)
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

void DispatchSignalsOn(MainLoop* loop)
{
    static Everlasting<SignalWatch> only;
    std::unique_ptr<MainLoop::Watcher>& watcher = only->watcher;
    watcher.reset();
    if (loop && pipeFromCatcher >= 0)
        watcher = loop->watch(pipeFromCatcher, [] { dispatchSignals(pipeFromCatcher); });
}
