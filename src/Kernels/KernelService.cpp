#include "Kernels/KernelService.h"

#include "Expressions/LinkExpr.h"
#include "Expressions/ParseExpr.h"
#include "Foundation/Errors/Messages.h"
#include "Kernels/Packets/PacketCall.h"
#include "Kernels/Queue/EvaluationQueue.h"
#include "Platform/EventLoop.h"

#include <chrono>
#include <vector>

namespace {

using Clock = std::chrono::steady_clock;
constexpr std::chrono::milliseconds TimeSlice(8);

// False when the kernel has gone.
bool connect(Kernel& kernel)
{
    SYLink* const link = kernel.links.main.get();
    if (kernel.links.isConnected || !SYReady(link))
        return true;
    kernel.links.isConnected = SYConnect(link);
    return kernel.links.isConnected;
}

void reportEnd(Kernel& kernel)
{
    const std::string name = kernel.name;
    RemoveKernel(kernel);
    ReportError(MessageNumber(563), name);
}

void serveLink(KernelRef kernel, SYLink* link, Clock::time_point end)
{
    while (kernel && kernel->links.waitedFor != link && SYReady(link) && Clock::now() < end) {
        const ExprRef packet = ReadExprFromLink(link);
        if (!packet)
            return;
        ServePacket(kernel, link, packet);
    }
}

void serviceKernel(KernelRef kernel)
{
    if (!connect(*kernel))
        return reportEnd(*kernel);
    if (!kernel->links.isConnected)
        return;
    KernelTask* const next = kernel->currentTask();
    if (next && !next->isStarted)
        StartTask(*kernel, *next);
    ServeInterrupts(*kernel);
    const Clock::time_point end = Clock::now() + TimeSlice;
    for (SYLink* const link : kernel->links.all()) {
        serveLink(kernel, link, end);
        if (!kernel)
            return;
    }
    if (SYError(kernel->links.main.get()))
        return reportEnd(*kernel);
    KernelTask const* const waiting = kernel->currentTask();
    if (SYReady(kernel->links.main.get()) || (waiting && !waiting->isStarted))
        PostTickleEvent();
}

}

void ServiceKernels()
{
    std::vector<KernelRef> kernels;
    for (auto const& kernel : Kernels())
        kernels.emplace_back(*kernel);
    for (KernelRef const kernel : kernels)
        if (kernel)
            serviceKernel(kernel);
}

WaitResult WaitForKernel(KernelRef kernel, LiveRef<Notebook> const&, std::function<bool()> const& isDone)
{
    while (!isDone()) {
        if (!kernel)
            return WaitResult::Gone;
        const std::vector<SYLink*> links = kernel->links.all();
        SYReadyParallel(ExprLinkEnvironment(), links.data(), int(links.size()), 0, 1000);
        serviceKernel(kernel);
    }
    return WaitResult::Done;
}
