// What a running evaluation brings: names for cells, results, text.
#include "Kernels/Output/OutputPackets.h"

#include "Expressions/MakeExpr.h"
#include "Kernels/Packets/PacketCall.h"

namespace {

void inputName(PacketCall& call)
{
    call.kernel->output.inputName = call.text();
    call.kernel->output.isInputNameUsed = false;
    call.endsTask = true;
}

void outputName(PacketCall& call)
{
    call.kernel->output.outputName = call.text();
}

void returnExpression(PacketCall& call)
{
    if (!call.task)
        return;
    const ExprRef boxes = call.argument();
    const ExprRef label = MakeStringExpr(call.kernel->output.outputName);
    const ExprRef cell = MakeFunctionExpr(
        "Cell", boxes, MakeStringExpr("Output"), MakeRuleExpr(MakeSymbolExpr("CellLabel"), label),
        MakeRuleExpr(MakeSymbolExpr("GeneratedCell"), MakeSymbolExpr("True")),
        MakeRuleExpr(MakeSymbolExpr("CellAutoOverwrite"), MakeSymbolExpr("True")));
    InsertOutputCell(*call.kernel, *call.task, cell);
}

void returnValue(PacketCall& call)
{
    call.kernel->returnValue = call.argumentsLeft() > 0 ? call.argument() : ExprRef();
    call.endsTask = !call.task || call.task->kind != TaskKind::Cell;
}

constexpr PacketHandler Handlers[] = {
    {PacketCommand::InputNamePacket, inputName, 1},
    {PacketCommand::OutputNamePacket, outputName, 1},
    {PacketCommand::ReturnExpressionPacket, returnExpression, 1},
    {PacketCommand::ReturnPacket, returnValue},
};

}

void InitOutputPackets()
{
    AddPacketHandlers(Handlers);
}
