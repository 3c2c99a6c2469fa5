// POSIX signals as work of the main thread.
#pragma once

using SignalHandler = void (*)(int signal);

// Called first thing in `main`. Signals that ask the program to end call `quit`; those of a fault are noted
// on standard error and end the process.
void InstallSignalHandlers(char const* programName, void (*quit)());

// Calls the handler from the main loop; what comes before there is one waits for it. Null restores the
// system's own action.
bool SetSignalHandler(int signal, SignalHandler handler, SignalHandler* previous = nullptr);

class MainLoop;
// Called by SetMainLoop: from now on this loop, if any, hands signals to their handlers.
void DispatchSignalsOn(MainLoop* loop);
