// One kernel starts, stops or asks another.
#include "Kernels/Packets/EvaluatorPackets.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/InternedStrings.h"
#include "Kernels/KernelService.h"
#include "Kernels/Launch/LaunchKernel.h"
#include "Kernels/Packets/PacketCall.h"
#include "Kernels/Queue/EvaluationQueue.h"
#include "Options/PacketNumbers.h"
#include "Platform/EventLoop.h"

namespace {

Kernel* evaluatorNamed(PacketCall const& call, std::string const& name, Launch launch)
{
    const LivePlace place = call.place();
    return name == "Automatic" ? KernelForPlace(place, launch) : FindKernel(InternText(name), launch, place);
}

// Without a name the packet means the kernel that has sent it, and one of the program's own that of the cell.
Kernel* target(PacketCall& call)
{
    if (call.hasArgument())
        return evaluatorNamed(call, call.text(), Launch::Never);
    return call.holder() ? call.kernel.get() : KernelForPlace(call.place(), Launch::Never);
}

void start(PacketCall& call)
{
    evaluatorNamed(call, call.text(), Launch::IfNeeded);
}

void quit(PacketCall& call)
{
    if (Kernel* const kernel = target(call))
        QuitKernel(*kernel, true);
}

template <bool InterruptProtocol::*wanted>
void ask(PacketCall& call)
{
    Kernel* const kernel = target(call);
    if (!kernel)
        return;
    kernel->interrupt.*wanted = true;
    RequestIdlePass();
}

void abort(PacketCall& call)
{
    if (Kernel* const kernel = target(call))
        AbortEvaluation(*kernel);
}

void halt(PacketCall&)
{}

void sendOn(Kernel& target, ExprObject const* expression)
{
    SYLink* const link = target.links.main.get();
    if (!link)
        return;
    expression->putToLink(link);
    SYEndPacket(link);
    SYFlush(link);
}

// Who has it evaluate what runs, or else the first kernel that does something for it.
KernelRef askerOf(PacketCall const& call)
{
    if (call.task && call.task->asker != 0)
        return KernelRef(call.task->asker);
    for (auto const& kernel : Kernels())
        if (KernelTask const* const task = kernel->currentTask(); task && task->asker == call.kernel.number)
            return *kernel;
    return {};
}

void forward(PacketCall& call)
{
    if (call.argumentsLeft() == 1) {
        if (const KernelRef asker = askerOf(call))
            sendOn(*asker, call.argument().get());
        return;
    }
    const std::string name = call.text();
    if (name == "None") { // the program itself
        while (call.argumentsLeft() > 0)
            ServeOwnPacket(call.place(), {}, call.argument());
        return;
    }
    const KernelRef kernel = evaluatorNamed(call, name, Launch::IfNeeded);
    while (kernel && call.argumentsLeft() > 0)
        sendOn(*kernel, call.argument().get());
    RequestIdlePass();
}

// Whoever asked gets an answer, even when the other kernel gives none.
class ForwardedAnswer
{
public:
    explicit ForwardedAnswer(KernelRef asker) : asker(asker) {}
    ~ForwardedAnswer() { send(Symbol::Aborted); }
    ForwardedAnswer(ForwardedAnswer const&) = delete;
    ForwardedAnswer& operator=(ForwardedAnswer const&) = delete;

    void send(ExprRef const& value)
    {
        if (Kernel* const kernel = std::exchange(asker, {}).get())
            sendOn(*kernel, MakeFunctionExpr("ReturnPacket", value ? value : ExprRef(Symbol::Null)).get());
    }

private:
    KernelRef asker;
};

void forwardEvaluate(PacketCall& call)
{
    const std::string name = call.text();
    const ExprRef expression = call.argument();
    const auto answer = std::make_shared<ForwardedAnswer>(call.kernel);
    Kernel* const kernel = evaluatorNamed(call, name, Launch::IfNeeded);
    if (!kernel)
        return;
    auto task = std::make_unique<KernelTask>();
    task->place = call.place();
    task->content = expression;
    task->isUsersAct = false;
    task->asker = call.kernel.number;
    task->receiveValue = [answer](ExprRef value) { answer->send(value); };
    QueueTask(*kernel, std::move(task));
}

void setPersistent(PacketCall& call)
{
    StaysWithoutParent = call.argumentsLeft() != 1 || call.flag();
}

constexpr PacketHandler Handlers[] = {
    {PacketCommand::SetPersistentFrontEnd, setPersistent},
    {PacketCommand::EvaluatorStart, start, 1},
    {PacketCommand::EvaluatorQuit, quit},
    {PacketCommand::EvaluatorInterrupt, ask<&InterruptProtocol::wantsInterrupt>},
    {PacketCommand::EvaluatorAbort, abort},
    {PacketCommand::EvaluatorHalt, halt},
    {PacketCommand::EnterSubsession, ask<&InterruptProtocol::wantsSubsession>},
    {PacketCommand::ExitSubsession, ask<&InterruptProtocol::wantsReturn>},
    {PacketCommand::Forward, forward, 1},
    {PacketCommand::ForwardEvaluate, forwardEvaluate, 2},
};

}

void InitEvaluatorPackets()
{
    AddPacketHandlers(Handlers);
}
