#include "Kernels/Launch/LaunchKernel.h"

#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/ReadableCode.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Everlasting.h"
#include "Foundation/Files/Reach.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/ProgramState.h"
#include "Foundation/String.h"
#include "Foundation/System/Processes.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Kernels/Debugger/DebuggerWindows.h"
#include "Kernels/KernelErrors.h"
#include "Kernels/KernelRequests.h"
#include "Kernels/KernelService.h"
#include "Kernels/Queue/EvaluationQueue.h"
#include "Kernels/Traffic.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Dialogs/DesktopAlert.h"
#include "Platform/Dialogs/UnattendedCall.h"
#include "Platform/MenuRefresh.h"
#include "Synaptor/Programs.h"

#include <algorithm>
#include <set>
#include <string_view>

namespace {

// Of commands that came with notebooks, those that the user lets run.
std::set<std::string>& allowedCommands()
{
    static Everlasting<std::set<std::string>> only;
    return *only;
}

std::set<std::string>& failedStarts()
{
    static Everlasting<std::set<std::string>> only;
    return *only;
}

bool isAllowed(FoundEvaluator const& found)
{
    return !found.isForeign || allowedCommands().contains(found.config.command());
}

bool mayStart(FoundEvaluator const& found, LivePlace const& asker)
{
    if (isAllowed(found))
        return true;
    const std::string command = found.config.command();
    const std::string name = String(found.config.name).toUTF8();
    const MessageArgument arguments[] = {name};
    const DesktopAlert question{.message = FormatAlertText(TextResource::foreignEvaluatorText, arguments),
                                .quoted = String(ReadableName(FromUTF8(command))),
                                .defaultButton = AlertButton::No,
                                .cancelButton = AlertButton::None,
                                .otherButton = AlertButton::Yes,
                                .parent = asker.notebook ? asker.notebook->window() : nullptr};
    if (question.run() != AlertButton::Yes) {
        if (IsNobodyThere()) // a script hears of it by its status
            ReportError(TextResource::kernelLaunchFailed, name, command);
        return false;
    }
    allowedCommands().insert(command);
    return true;
}

bool openLink(Kernel& kernel, std::vector<std::string> const& words)
{
    int error = SYErrorLaunch;
    ProgramErrors errors;
    SYWatchPrograms(ExprLinkEnvironment(), errors.descriptor());
    // The system reads the program before it starts.
    if (!kernel.config.isLocal || IsInReach(kernel.config.executable))
        kernel.links.main.link = OpenKernelLink(words, error);
    SYWatchPrograms(ExprLinkEnvironment(), -1);
    if (!kernel.links.main)
        ReportOpenError(kernel.config, error);
    else if (const int program = SYLinkProgram(kernel.links.main.get()))
        errors.listenTo(program);
    return bool(kernel.links.main) && WatchKernelLink(kernel.links.main);
}

bool runLoginScript(Kernel& kernel)
{
    if (kernel.config.loginScript.empty())
        return true;
    SYLink* const link = kernel.links.main.get();
    char const *const name = SYLinkName(link), *const key = SYLinkKey(link);
    const std::string command =
        FillShellCommand(kernel.config.loginScript, kernel.config.scriptValues(name ? name : ""));
    kernel.process = RunShellCommand(command, key ? std::string(key) + '\n' : "");
    if (kernel.process == ShellCommandNotStarted)
        ReportError(TextResource::loginScriptFailed, command);
    return kernel.process != ShellCommandNotStarted;
}

// Who waits for nothing hears what is missing.
void watchStart(Kernel& kernel)
{
    constexpr double patience = 20;
    MainLoop* const loop = GetMainLoop();
    if (!loop)
        return;
    kernel.startTimer = loop->makeTimer([started = KernelRef(kernel)] {
        if (started && started->isStartingUp)
            ReportSlowStart(*started);
    });
    kernel.startTimer->start(patience, false);
}

void queueQuietly(Kernel& kernel, std::unique_ptr<KernelTask> task)
{
    task->isUsersAct = false;
    task->outlastsAborts = true;
    QueueTask(kernel, std::move(task));
}

void tellQuietly(Kernel& kernel, ExprRef expression)
{
    auto task = std::make_unique<KernelTask>();
    task->content = std::move(expression);
    queueQuietly(kernel, std::move(task));
}

void queueStartupRequests(Kernel& kernel)
{
    auto firstPrompt = std::make_unique<KernelTask>();
    firstPrompt->kind = KernelTask::FirstPrompt{};
    queueQuietly(kernel, std::move(firstPrompt));
    if (!kernel.config.usesPackets)
        return;
    static const ExprRef environment = ParseStringToExpr("System`$InterfaceEnvironment = \"Macintosh\"");
    static const ExprRef completed =
        ParseStringToExpr("Synaptor`CallFrontEnd[FrontEnd`KernelStartupCompleted[]]");
    tellQuietly(kernel, environment);
    ExprObject const* const startup = GetCellStyleExpr(GetGlobalCellStyle(), StyleOption::EvaluatorStartup);
    if (startup && std::string_view(startup->text() ? startup->text() : "") != "None")
        tellQuietly(kernel, startup);
    tellQuietly(kernel, completed);
}

}

bool IsConfigured(char const* name, LivePlace const& asker)
{
    FoundEvaluator found;
    return std::string_view(name) == "None" || FindEvaluator(name, asker, found);
}

Kernel* LaunchKernel(char const* name, LivePlace const& asker)
{
    FoundEvaluator found;
    if (!FindEvaluator(name, asker, found)) {
        ReportNotConfigured(name);
        return nullptr;
    }
    if (!mayStart(found, asker))
        return nullptr;
    failedStarts().erase(name);
    PrintTraffic("Opening " + found.config.command());
    Kernel& kernel = AddKernel(name);
    kernel.config = found.config;
    kernel.startedProgram = ProgramToStart(name);
    const std::vector<std::string> words =
        FillLinkArguments(kernel.config.linkArguments, kernel.config.values());
    if (!openLink(kernel, words) || !runLoginScript(kernel)) {
        RemoveKernel(kernel);
        NoteFailedStart(name);
        return nullptr;
    }
    SYSetMessageHandler(kernel.links.main.get(), ReceiveKernelMessage);
    queueStartupRequests(kernel);
    if (kernel.config.usesPackets)
        watchStart(kernel);
    UpdateDebuggerWindows();
    InvalidateMenus();
    return &kernel;
}

bool StartsForValues(char const* name, LivePlace const& asker)
{
    FoundEvaluator found;
    return !failedStarts().contains(name) && FindEvaluator(name, asker, found) && isAllowed(found);
}

void NoteFailedStart(char const* name)
{
    failedStarts().insert(name);
}

bool ConnectParentKernel(std::vector<std::string> const& words)
{
    Kernel& kernel = AddKernel(InternText(ParentKernelName));
    kernel.config.name = ParentKernelName;
    kernel.config.usesPackets = false;
    if (!openLink(kernel, words)) {
        RemoveKernel(kernel);
        return false;
    }
    SYSetMessageHandler(kernel.links.main.get(), ReceiveKernelMessage);
    return true;
}

bool IsParentKernel(Kernel const& kernel)
{
    return std::string_view(kernel.name) == ParentKernelName;
}

bool HasParentKernel()
{
    return std::ranges::any_of(Kernels(), [](auto const& kernel) { return IsParentKernel(*kernel); });
}

void AutoStartKernels()
{
    for (EvaluatorConfig const& config : EvaluatorsFor({}))
        if (config.startsWithProgram)
            FindKernel(InternText(config.name), Launch::IfNeeded);
}
