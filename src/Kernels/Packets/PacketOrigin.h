// Where a packet comes from, and what it belongs to.
#pragma once

#include "Kernels/Kernel.h"

struct PacketOrigin
{
    KernelRef kernel;
    TaskRef task;           // null between evaluations, and on other links than the main one
    SYLink* link = nullptr; // may be closed by now: ask for it by its holder
    bool isCalled = false;  // the kernel waits for the answer

    bool isMainLink() const { return kernel && kernel->links.main.get() == link; }
    // Null when the link was closed.
    KernelLink* holder() const;
    // Where it is evaluated: of the task, or of what is asked on another link.
    LivePlace place() const;
    // Dynamic content that has asked for this packet is shown anew when the word is fired.
    void dependOn(int* trigger) const;
};

PacketOrigin OriginOfRunningTask(Kernel& kernel);
