#include "Kernels/KernelLinks.h"

#include "Expressions/ParseExpr.h"
#include "Kernels/KernelService.h"

#include <string>

std::vector<SYLink*> KernelLinks::all() const
{
    std::vector<SYLink*> open;
    for (KernelLink const* const link : {&main, &service, &preemptive})
        if (*link)
            open.push_back(link->get());
    return open;
}

SYLinkHandle OpenKernelLink(std::vector<std::string> const& words, int& error)
{
    std::vector<char const*> texts;
    for (std::string const& word : words)
        texts.push_back(word.c_str());
    return SYLinkHandle(SYOpenInEnv(ExprLinkEnvironment(), int(texts.size()), texts.data(), &error));
}

bool WatchKernelLink(KernelLink& link)
{
    MainLoop* const loop = GetMainLoop();
    int descriptor = -1;
    int size = sizeof descriptor;
    const bool hasDescriptor = SYDeviceInformation(link.get(), SYPipeDescriptor, &descriptor, &size) ||
                               SYDeviceInformation(link.get(), SYSocketDescriptor, &descriptor, &size);
    if (!loop || !hasDescriptor)
        return false;
    link.watcher = loop->watch(descriptor, NoteNewsOfKernel);
    return true;
}
