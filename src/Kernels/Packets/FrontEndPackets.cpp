// What kernels ask of the program itself: its version, its commands, its evaluator.
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Foundation/Everlasting.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/String.h"
#include "Foundation/TextResourceNames.h"
#include "Foundation/VersionInformation.h"
#include "Kernels/Dynamic/AutoUpdates.h"
#include "Kernels/Output/AddedBoxForms.h"
#include "Kernels/Packets/EvaluatorPackets.h"
#include "Kernels/Packets/PacketCall.h"
#include "Kernels/Queue/EvaluationQueue.h"
#include "Notebook/Clipboard/Clipboard.h"
#include "Notebook/Notebook.h"
#include "Notebook/NotebookWindows.h"
#include "Options/CommandNumbers.h"
#include "Options/CommandTable.h"
#include "Options/FrontEndValues.h"
#include "Options/GlobalStyles.h"
#include "Options/PacketNumbers.h"
#include "Options/Styles/NotebookStyles.h"
#include "Platform/Commands.h"
#include "Platform/DesktopWindow.h"
#include "Platform/Dialogs/DesktopAlert.h"
#include "Platform/UserInterrupt.h"
#include "Resources/TextResources.h"

#include <limits>
#include <set>
#include <string_view>

namespace {

constexpr double SpokenVersion = 6.0;

// Values that a kernel before it was asked for are known to nobody else. One that starts for the first time
// may be another one for the notebook.
void startupCompleted(PacketCall& call)
{
    static Everlasting<std::set<std::string_view>> started;
    call.kernel->isReadyForDynamics = true;
    const bool isFirst = started->insert(call.kernel->name).second;
    const ValuesToRefresh values = isFirst ? ValuesToRefresh::OfOtherKernels : ValuesToRefresh::All;
    for (DesktopWindow* const window : MatchingWindows(NotebookWindows | PaletteWindows | HiddenWindowsToo))
        RefreshDynamicValues(*window->notebook(), values);
}

void version(PacketCall& call)
{
    const BuildDate date = GetBuildDate();
    const std::string built =
        std::to_string(date.year) + '-' + std::to_string(date.month) + '-' + std::to_string(date.day);
    const MessageArgument arguments[] = {GetShortVersionString(), "Linux", built};
    call.reply(MakeStringExprFromUnicode(FormatAlertText(TextResource::versionFormat, arguments)));
}

void versionNumber(PacketCall& call)
{
    call.reply(MakeRealExpr(SpokenVersion));
}

void defaultFormatType(PacketCall& call)
{
    if (!call.hasArgument()) {
        call.reply(MakeSymbolExpr("TextForm"));
        return;
    }
    const std::string name = call.text();
    const LivePlace place = call.place();
    CellStyle const* const style = GetNamedCellStyle({place.notebook.get(), InternText(name)});
    call.reply(MakeSymbolExpr(GetStyleDefaultFormatType(style ? style : GetGlobalCellStyle(), false).name));
}

void setBoxFormNames(PacketCall& call)
{
    const ExprRef list = call.argument();
    std::vector<std::string> names;
    for (int i = 1; list->isList() && i <= list->length(); ++i)
        if (char const* const name = list->text(i); name && *name)
            names.emplace_back(name);
    AddBoxForms(names);
}

// A kernel without a package of its own for the program gets one. It says how old it is.
void needPackage(PacketCall& call)
{
    constexpr double firstWithBoxes = 3;
    if (call.hasArgument() && call.real() < firstWithBoxes)
        call.kernel->knowsBoxes = false;
    const std::string code = GetTextResourceString(TextResource::frontEndKernelPackage);
    auto task = std::make_unique<KernelTask>();
    task->content = code;
    task->isUsersAct = false;
    QueueTask(*call.kernel, std::move(task));
}

void needSymbols(PacketCall& call)
{
    const SYLinkHandle link(SYLoopbackOpen(ExprLinkEnvironment()));
    WriteFrontEndSymbolList(link.get());
    call.reply(ReadExprFromLink(link.get()));
}

void evaluate(PacketCall& call)
{
    const ExprRef value = call.evaluate(call.argument().get());
    const ExprRef answer = value ? value : ExprRef(Symbol::Failed);
    call.reply(call.isCalled ? answer : MakeFunctionExpr("ReturnPacket", answer));
}

// Kernels copy there without touching what the user has copied.
Clipboard& selectionClipboard()
{
    static Everlasting<Clipboard> only;
    return *only;
}

// FrontEndToken[notebook, "Command", argument, scope, clipboard]; without a notebook it is for the front
// document.
void runCommand(PacketCall& call)
{
    if (call.argumentsLeft() == 0)
        return;
    DesktopWindow* window = call.selectedWindow();
    if (call.argumentsLeft() > 1 && !call.nextArgument()->isString()) {
        const FoundNotebook found = FindNotebookOf(call.argument().get(), call, {.allowsProgram = true});
        if (found.kind == FoundNotebook::Nothing || (found.notebook && !found.notebook->window()))
            throw NothingThere();
        window = found.notebook ? found.notebook->window() : nullptr;
    }
    CommandRecord record{CommandNumberFromName(call.text())};
    if (record.command == CommandOrOption::None)
        throw PacketError{"There is no such command."};
    if (call.argumentsLeft() > 0)
        record.argument = call.argument();
    record.scope = call.scope(record.scope);
    if (call.hasArgument() && call.text() == "SelectionClipboard")
        record.clipboard = &selectionClipboard();
    RunCommand(window, record);
}

// TimeConstrained[packet, seconds]; below zero there is no limit.
void serveInTime(PacketCall& call)
{
    const ExprRef packet = call.argument();
    const int seconds = call.integer();
    TimeLimitScope limit{std::chrono::seconds(seconds < 0 ? std::numeric_limits<int>::max() : seconds)};
    call.serve(packet.get());
    if (limit.hasInterrupted() && call.answer)
        call.reply(MakeSymbolExpr("$Aborted"));
}

// The program would have to end to keep the limit, and with it the user's work: the packet is served whole.
void serveInMemory(PacketCall& call)
{
    const ExprRef packet = call.argument();
    call.integer();
    call.serve(packet.get());
}

constexpr PacketHandler Handlers[] = {
    {PacketCommand::TimeConstrained, serveInTime, 2},
    {PacketCommand::MemoryConstrained, serveInMemory, 2},
    {PacketCommand::Null, [](PacketCall&) {}},
    {PacketCommand::ForwardedData, [](PacketCall&) {}},
    {PacketCommand::KernelStartupCompleted, startupCompleted},
    {PacketCommand::Version, version, 0, true},
    {PacketCommand::VersionNumber, versionNumber, 0, true},
    {PacketCommand::DefaultFormatTypeForStyle, defaultFormatType, 0, true},
    {PacketCommand::SetBoxFormNamesPacket, setBoxFormNames, 1},
    {PacketCommand::NeedCurrentFrontEndPackagePacket, needPackage},
    {PacketCommand::NeedCurrentFrontEndSymbolsPacket, needSymbols, 0, true},
    {PacketCommand::EvaluatePacket, evaluate, 1, true},
    {PacketCommand::FrontEndToken, runCommand},
};

}

void InitFrontEndPackets()
{
    AddPacketHandlers(Handlers);
}
