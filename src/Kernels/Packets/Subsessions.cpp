#include "Kernels/Packets/Subsessions.h"

#include "Kernels/Debugger/Debugger.h"
#include "Kernels/KernelService.h"
#include "Kernels/Packets/PacketCall.h"
#include "Options/PacketNumbers.h"
#include "Platform/MenuRefresh.h"

namespace {

void mark(KernelTask& task, CellEvaluationMark::Kind kind)
{
    if (task.cellMark && task.place.cell)
        task.cellMark.emplace(*task.place.cell, kind);
}

// Its prompt opens the session.
void beginDialog(PacketCall& call)
{
    FlushPendingOutput(*call.kernel);
    call.kernel->output.opensSubsession = bool(call.task);
}

void beginInteraction(PacketCall& call)
{
    FlushPendingOutput(*call.kernel);
    if (call.task)
        OpenSubsession(*call.kernel, *call.task);
}

// The evaluation that has opened it goes on.
void endDialog(PacketCall& call)
{
    FlushPendingOutput(*call.kernel);
    call.kernel->output.opensSubsession = false;
    if (&call.kernel->level() == &call.kernel->root || !call.isMainLink())
        return;
    const TaskRef level(call.kernel->level());
    level->closesWhenEmpty = false;
    if (call.task)
        CompleteTask(call.kernel, call.task);
    if (!call.kernel || !level)
        return;
    level->queue.clear(); // was meant for the session
    level->isLevel = false;
    --call.kernel->dialogDepth;
    mark(*level, CellEvaluationMark::Queued);
    InvalidateMenus(MenuRefresh::Enabling);
}

constexpr PacketHandler Handlers[] = {
    {PacketCommand::BeginDialogPacket, beginDialog},
    {PacketCommand::EndDialogPacket, endDialog},
    {PacketCommand::BeginFrontEndInteractionPacket, beginInteraction},
    {PacketCommand::EndFrontEndInteractionPacket, endDialog},
};

}

void OpenSubsession(Kernel& kernel, KernelTask& task)
{
    task.isLevel = true;
    ++kernel.dialogDepth;
    mark(task, CellEvaluationMark::Running);
    InvalidateMenus(MenuRefresh::Enabling);
    PassBreakpoint(kernel);
}

void InitSubsessionPackets()
{
    AddPacketHandlers(Handlers);
}
