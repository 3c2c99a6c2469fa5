#include "Kernels/Packets/PacketCall.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Everlasting.h"
#include "Kernels/KernelService.h"
#include "Options/CommandTable.h"

#include <array>

namespace {

using PacketTable = std::array<PacketHandler const*, PacketCommandCount>;

PacketHandler const* handlerFor(PacketCommand packet)
{
    return Everlasting<PacketTable>()[std::size_t(packet)];
}

void run(PacketHandler const& handler, PacketCall& call)
{
    try {
        if (call.argumentsLeft() < handler.leastArguments)
            throw PacketError{"Arguments are missing."};
        handler.run(call);
    } catch (PacketError const& error) {
        ReportErrorToKernel(MessageNumber(847), PacketName(call.packet), error.text);
        if (handler.answers)
            call.reply(MakeSymbolExpr("$Failed"));
    }
}

struct PacketEnd
{
    ExprRef answer; // null when there is none
    bool isTaskDone = false;
    bool hasFailed = false; // nobody serves it
};

bool isCompound(PacketCommand packet)
{
    return packet >= PacketCommand::CompoundExpression && packet <= PacketCommand::KernelExecute;
}

PacketEnd serve(KernelRef kernel, TaskRef task, ExprObject const* packet);

// The answer is that of the last member; the others have none.
PacketEnd serveMembers(KernelRef kernel, TaskRef task, ExprObject const& packet)
{
    PacketEnd end;
    for (int i = 1; kernel && i <= packet.length() && !end.hasFailed; ++i) {
        PacketEnd const member = serve(kernel, task, packet.part(i));
        end = {member.answer, end.isTaskDone || member.isTaskDone, member.hasFailed};
    }
    return end;
}

// The kernel waits for the answer, so there always is one.
PacketEnd serveCall(KernelRef kernel, TaskRef task, ExprObject const& packet)
{
    PacketEnd end;
    if (packet.length() > 0)
        end = serve(kernel, task, packet.part(1));
    end.answer = MakeFunctionExpr("ReturnPacket", end.answer ? end.answer : MakeSymbolExpr("Null"));
    return end;
}

PacketEnd serve(KernelRef kernel, TaskRef task, ExprObject const* packet)
{
    ExprObject const* const head = packet->isAtom() ? packet : packet->head();
    const PacketCommand number =
        head->text() ? CommandNumberFromContextName(head->text()) : PacketCommand::None;
    if (isCompound(number))
        return serveMembers(kernel, task, *packet);
    if (number == PacketCommand::CallPacket)
        return serveCall(kernel, task, *packet);
    PacketHandler const* const handler = handlerFor(number);
    if (!handler)
        return {nullptr, false, true};
    PacketCall call(*kernel, task.get(), number, packet);
    run(*handler, call);
    return {call.answer, call.endsTask, false};
}

}

int PacketCall::argumentsLeft() const
{
    return expression->isAtom() ? 0 : expression->length() - read;
}

ExprRef PacketCall::argument()
{
    if (argumentsLeft() <= 0)
        throw PacketError{"Arguments are missing."};
    return expression->part(++read);
}

std::string PacketCall::text()
{
    const ExprRef value = argument();
    if (!value->isSymbolOrString())
        throw PacketError{"A text is expected."};
    return value->text();
}

int PacketCall::integer()
{
    const ExprRef value = argument();
    if (!value->isMachineInteger())
        throw PacketError{"An integer is expected."};
    return value->integerValue();
}

double PacketCall::real()
{
    const ExprRef value = argument();
    if (!value->fitsMachineNumber())
        throw PacketError{"A number is expected."};
    return value->realValue();
}

bool PacketCall::flag()
{
    const ExprRef value = argument();
    return value->isSymbol() && std::string_view(value->text()) == "True";
}

void AddPacketHandlers(std::span<const PacketHandler> handlers)
{
    for (PacketHandler const& handler : handlers)
        Everlasting<PacketTable>()[std::size_t(handler.packet)] = &handler;
}

void ServePacket(KernelRef kernel, SYLink* link, ExprRef const& packet)
{
    KernelTask* const task = kernel->currentTask();
    const TaskRef running = task && task->isStarted ? TaskRef(*task) : TaskRef();
    const PacketEnd end = serve(kernel, running, packet.get());
    if (kernel && end.answer) {
        end.answer->putToLink(link);
        SYEndPacket(link);
        SYFlush(link);
    }
    if (end.isTaskDone)
        CompleteTask(kernel, running);
}
