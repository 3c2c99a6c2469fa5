// Kernels move the selections of notebooks, and evaluate what is selected.
#include "Expressions/MakeExpr.h"
#include "Kernels/Packets/NotebookPackets.h"
#include "Kernels/Packets/PacketCall.h"
#include "Kernels/Packets/SelectionMoves.h"
#include "Kernels/Packets/ShowSelection.h"
#include "Notebook/EditingCommands.h"
#include "Options/CommandNumbers.h"
#include "Options/CommandTable.h"
#include "Options/PacketNumbers.h"
#include "Platform/Commands.h"

namespace {

constexpr NotebookLookup Opening = {.opensFiles = true};

void scroll(PacketCall const& call, Notebook& notebook)
{
    if (call.option("AutoScroll", true))
        ShowSelectionSoon(notebook);
}

void move(PacketCall& call)
{
    const LiveRef<Notebook> notebook = call.notebook(Opening);
    const auto direction = call.keyword<MoveDirection>();
    const auto unit = call.keyword<MoveUnit>();
    const int count = call.hasArgument() ? call.integer() : 1;
    if (count < 1)
        return;
    FlushPendingOutput(*call.kernel);
    if (!notebook)
        return;
    MoveSelection(*notebook, call, direction, unit, count);
    if (notebook && unit != MoveUnit::DockedCell)
        scroll(call, *notebook);
}

template <CommandOrOption command>
void runOnSelection(PacketCall& call)
{
    Notebook& notebook = call.notebook(Opening);
    FlushPendingOutput(*call.kernel);
    CommandRecord record{command};
    record.argument = call.hasArgument() ? call.argument() : MakeSymbolExpr("After");
    DoNotebookCommand(notebook, record);
}

constexpr PacketHandler Handlers[] = {
    {PacketCommand::SelectionMove, move, 3},
    {PacketCommand::SelectionCreateCell, runOnSelection<CommandOrOption::SelectionCreateCell>, 1},
    {PacketCommand::SelectionCellCreateCell, runOnSelection<CommandOrOption::SelectionCellCreateCell>, 1},
    {PacketCommand::SelectionDuplicateCell, runOnSelection<CommandOrOption::SelectionDuplicateCell>, 1},
    {PacketCommand::SelectionEvaluate, runOnSelection<CommandOrOption::SelectionEvaluate>, 1},
    {PacketCommand::SelectionEvaluateCreateCell, runOnSelection<CommandOrOption::SelectionEvaluateCreateCell>,
     1},
};

}

void InitSelectionPackets()
{
    AddPacketHandlers(Handlers);
}
