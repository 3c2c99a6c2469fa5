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
    // The one that it has selected itself, or else that the user works in; null for none. What a kernel does
    // to the selected notebook never hits another one that the user has turned to meanwhile.
    DesktopWindow* selectedWindow() const;
    // The number of the dynamic content that the kernel works for; 0 for none.
    int askingObject() const;
    // That is shown anew when the word is fired.
    void dependOn(int* trigger) const;
    // Without the kernel, at the place of what asks; that follows what was read.
    ExprRef evaluate(ExprObject const* expression, bool isFollowed = true) const;
};

PacketOrigin OriginOfRunningTask(Kernel& kernel);
