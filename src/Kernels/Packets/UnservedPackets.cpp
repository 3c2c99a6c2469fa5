// Requests for which the program has nothing yet, or never will: they are known, and whoever waits for an
// answer gets the one that says so.
#include "Kernels/Packets/Answers.h"
#include "Kernels/Packets/NotebookPackets.h"
#include "Kernels/Packets/PacketCall.h"
#include "Options/PacketNumbers.h"

namespace {

void ignore(PacketCall&)
{}

void fail(PacketCall& call)
{
    call.replyFailed();
}

void deny(PacketCall& call)
{
    call.reply(Symbol::False);
}

constexpr PacketHandler Handlers[] = {
    // The help browser.
    {PacketCommand::HelpBrowserLookup, ignore},
    {PacketCommand::HelpBrowserLookupReturnResult, deny, 0, true},
    {PacketCommand::HelpBrowserGetListBoxList, fail, 0, true},
    {PacketCommand::HelpBrowserSetListBoxItem, ignore},
    {PacketCommand::GetFunctionCategories, [](PacketCall& call) { call.reply(MakeListExpr()); }, 0, true},
    // Printing, pictures of windows, other files as notebooks, moving pictures.
    {PacketCommand::NotebookPrint, ignore},
    {PacketCommand::NotebookImage, fail, 0, true},
    {PacketCommand::NotebookConvert, ignore},
    {PacketCommand::SelectionAnimate, ignore},
    {PacketCommand::DisplayFlushImagePacket, ignore},
    // Programs beside this one.
    {PacketCommand::RegisterConverter, ignore},
    {PacketCommand::SetJavaParameter, ignore},
    // Nobody asks for the values that it would show.
    {PacketCommand::DebugTooltipPacket, ignore},
    // What older kernels send.
    {PacketCommand::NotebookSaveAs, ignore},
    {PacketCommand::SelectNamedObject, ignore},
    {PacketCommand::ReadNamedObject, ignore},
    {PacketCommand::ReplaceNamedObject, ignore},
    {PacketCommand::GetMenusPacket, ignore},
    {PacketCommand::InputToBoxFormPacket, ignore},
    {PacketCommand::GetFrontEndOptionsDataPacket, ignore},
    {PacketCommand::UndocumentedGetBoxTypesPacket, fail, 0, true},
    // Nobody loses work because a kernel wants the program to stop.
    {PacketCommand::UndocumentedHangFrontEndPacket, ignore},
    {PacketCommand::UndocumentedCrashFrontEndPacket, ignore},
};

}

void InitUnservedPackets()
{
    AddPacketHandlers(Handlers);
}
