// A kernel offers two more links, on which it answers while it evaluates.
#include "Expressions/LinkExpr.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/Temporarily.h"
#include "Kernels/KernelErrors.h"
#include "Kernels/KernelRequests.h"
#include "Kernels/KernelService.h"
#include "Kernels/Packets/EvaluatorPackets.h"
#include "Kernels/Packets/PacketCall.h"
#include "Options/PacketNumbers.h"

#include <algorithm>
#include <chrono>

namespace {

using Clock = std::chrono::steady_clock;
constexpr std::chrono::seconds ConnectingTime(10);
constexpr std::chrono::seconds TimeBehindAnswer(1); // by then the kernel has done its part

// The answer to what was asked on the main link; what comes before it is served. Null when it does not come.
ExprRef readAnswer(KernelRef kernel)
{
    SYLink* const main = kernel->links.main.get();
    while (kernel && SYReady(main)) {
        const ExprRef packet = ReadExprFromLink(main);
        if (!packet || packet->hasHead("ReturnPacket"))
            return packet;
        ServePacket(kernel, main, packet);
    }
    return nullptr;
}

// The kernel connects its end while we connect ours.
bool connect(KernelRef kernel, KernelLink& made, char const* kernelsName)
{
    SYLink* const main = kernel->links.main.get();
    SYPutFunction(main, "EvaluatePacket", 1);
    SYPutFunction(main, "CompoundExpression", 2);
    SYPutFunction(main, "LinkConnect", 1);
    SYPutSymbol(main, kernelsName);
    SYPutSymbol(main, "Null");
    SYEndPacket(main);
    SYFlush(main);

    Clock::time_point end = Clock::now() + ConnectingTime;
    bool isAnswered = false, isConnected = false;
    const Temporarily waiting(kernel->links.waitedFor, main, kernel);
    WaitForKernel(kernel, {}, [&] {
        if (!kernel)
            return true;
        isConnected = isConnected || (SYReady(made.get()) && SYConnect(made.get()));
        if (!isAnswered && readAnswer(kernel)) {
            isAnswered = true;
            end = std::min(end, Clock::now() + TimeBehindAnswer);
        }
        return (isAnswered && isConnected) || Clock::now() > end;
    });
    return kernel && isAnswered && isConnected;
}

bool open(KernelRef kernel, KernelLink KernelLinks::*place, std::string const& name,
          std::string const& protocol, char const* kernelsName)
{
    std::vector<std::string> words = {"-linkmode", "connect", "-linkname", name};
    if (protocol != "Automatic")
        words.insert(words.end(), {"-linkprotocol", protocol});
    int error = 0;
    KernelLink made;
    made.link = OpenKernelLink(words, error);
    if (!made || !connect(kernel, made, kernelsName))
        return false;
    SYSetMessageHandler(made.get(), ReceiveKernelMessage);
    KernelLink& link = kernel->links.*place;
    link.close();
    link = std::move(made);
    return WatchKernelLink(link);
}

void openParallelLinks(PacketCall& call)
{
    const ExprRef names = call.argument();
    if (!names->isListOf(3) || !names->text(1) || !names->text(2) || !names->text(3))
        throw PacketError{"Three texts are expected."};
    if (!call.isMainLink() || !call.holder())
        throw NothingThere();
    const std::string protocol = names->text(3);
    const bool isServiceOpen =
        open(call.kernel, &KernelLinks::service, names->text(1), protocol, "Synaptor`$SlaveLink");
    const bool areOpen =
        isServiceOpen && call.kernel &&
        open(call.kernel, &KernelLinks::preemptive, names->text(2), protocol, "Synaptor`$PreemptiveLink");
    call.reply(MakeSymbolExpr("Null"));
    // Those of another machine cannot be reached from here.
    const bool isExpected = call.kernel && call.kernel->config.isLocal;
    if (isExpected && !areOpen)
        throw PacketError{"A link could not be opened."};
}

constexpr PacketHandler Handlers[] = {
    {PacketCommand::OpenParallelLinksPacket, openParallelLinks, 1},
};

}

void InitParallelLinks()
{
    AddPacketHandlers(Handlers);
}
