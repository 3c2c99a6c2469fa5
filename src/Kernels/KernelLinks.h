// The links of a kernel: MAIN for evaluations, and two more on which it answers while it is busy.
#pragma once

#include "Foundation/System/MainLoop.h"
#include "Kernels/KernelTask.h"
#include "Kernels/Output/OutputKind.h"
#include "Synaptor/Handles.h"

#include <memory>
#include <vector>

struct KernelLink
{
    SYLinkHandle link;
    std::unique_ptr<MainLoop::Watcher> watcher; // wakes the program when the kernel has sent something

    OutputKind nextOutput = OutputKind::Print; // the text or expression that comes next
    LivePlace place = {};                      // for which a question is answered there at the moment
    int object = 0;                            // that has asked it; 0 for none
    int lateAnswers = 0;                       // that nobody waits for any more

    SYLink* get() const { return link.get(); }
    explicit operator bool() const { return link != nullptr; }
    void close()
    {
        watcher.reset();
        *this = {};
    }
};

struct KernelLinks
{
    KernelLink main, service, preemptive;
    bool isConnected = false;
    SYLink* waitedFor = nullptr; // somebody reads this one by himself at the moment

    // Those that are open.
    std::vector<SYLink*> all() const;
};

SYLinkHandle OpenKernelLink(std::vector<std::string> const& words, int& error);
// False for a link that has no descriptor.
bool WatchKernelLink(KernelLink& link);
