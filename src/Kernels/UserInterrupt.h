// Whether the user wants to stop what the program is busy with. Long operations ask now and then.
#pragma once

// Looks for Command-period among the waiting keys, where it stays, a few times a second at most; or a kernel
// has asked for it.
bool IsUserInterrupting();
void ClearUserInterrupt();

// For operations that must not be cut short.
class UninterruptedScope
{
public:
    UninterruptedScope();
    ~UninterruptedScope();
    UninterruptedScope(UninterruptedScope const&) = delete;
    UninterruptedScope& operator=(UninterruptedScope const&) = delete;
};

// Of every link to a kernel: what the kernel asks of the program itself.
class SYLink;
void ReceiveKernelMessage(SYLink* link, int code, int argument);
// A kernel wants the program to quit. Who was set here hears it, and asks about unsaved work as ever.
void QuitForKernel();
void SetQuitRequest(void (*request)());
