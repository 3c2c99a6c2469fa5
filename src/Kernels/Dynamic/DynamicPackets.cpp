#include "Kernels/Dynamic/DynamicPackets.h"

#include "Cells/EditCell.h"
#include "Controls/ControlBox.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Kernels/Dynamic/AutoUpdates.h"
#include "Kernels/Dynamic/KernelValues.h"
#include "Kernels/Dynamic/NumberedObjects.h"
#include "Kernels/Packets/PacketCall.h"
#include "Options/EvaluationContext.h"
#include "Options/PacketNumbers.h"
#include "Platform/EventLoop.h"

namespace {

void updateObjects(PacketCall& call)
{
    const ExprRef values = call.argument();
    if (!AddUpdatesFromKernel(*values))
        throw PacketError{"A list of integers is expected."};
}

// The kernel goes on when the new values show.
void updateObjectsAtOnce(PacketCall& call)
{
    updateObjects(call);
    ProcessAutoUpdates();
    ProcessPendingRedraws();
    call.reply(Symbol::Null);
}

// ReturnDynamicOutput[object, value] or [object, {value, whether it can change, objects to update}]
void returnValue(PacketCall& call)
{
    const ExprRef reference = call.argument(), reply = call.argument();
    const int number = reference->isMachineInteger() ? reference->integerValue() : reference->partInteger(1);
    NumberedObject const* const object = FindNumberedObject(number);
    if (!object || !object->box || !object->cell())
        return;
    ExprRef value = reply;
    bool isSettled = false;
    if (reply->isListOf(3) && reply->part(3)->isList()) {
        value = reply->part(1);
        isSettled = reply->part(2) != BuiltinSymbol(Symbol::True);
        AddUpdatesFromKernel(*reply->part(3));
    }
    value = ValueForObject(*object, ControlBox::OwnValue, std::move(value),
                           call.task ? call.task->chosenValues : 0);
    if (call.task && call.task->isOutdated)
        return;
    if (ControlBox* const control = AsControl(object->box))
        control->takeAnswer(ControlBox::OwnValue, value.get(), isSettled);
    CellChanged(*object->cell(), CellChange::Layout);
}

// The controllers are looked for once somebody has a use for them.
void bindControllers(PacketCall& call)
{
    static bool areWatched = false;
    if (!call.task || !call.task->place.listedCell() || call.task->place.cell->isInline())
        return;
    call.task->bringsControls = true;
    if (std::exchange(areWatched, true))
        return;
    EvaluationContext context;
    EvaluateForOption(
        context,
        MakeFunctionExpr("FrontEnd`CurrentValue`ControllerState", Symbol::None, MakeSymbolExpr("All")).get());
}

constexpr PacketHandler Handlers[] = {
    {PacketCommand::ControllerBindingsInOutput, bindControllers},
    {PacketCommand::UpdateDynamicObjects, updateObjects, 1},
    {PacketCommand::UpdateDynamicObjectsSynchronous, updateObjectsAtOnce, 1, true},
    {PacketCommand::ReturnDynamicOutput, returnValue, 2},
};

}

void InitDynamicPackets()
{
    AddPacketHandlers(Handlers);
}
