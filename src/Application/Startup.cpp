#include "Application/Startup.h"

#include "Application/DeskMessages.h"
#include "Application/DesktopRequests.h"
#include "Application/ProgramCommands.h"
#include "Application/Quitting.h"
#include "Application/Scripting/ScriptingService.h"
#include "Application/SettingsChanges.h"
#include "Application/WindowArrangement.h"
#include "Contents/InitContents.h"
#include "Dialogs/DialogCommands.h"
#include "Drawing/Fonts/FontTables.h"
#include "Expressions/ParseExpr.h"
#include "Files/Opening/Documents.h"
#include "Files/Opening/Recovery.h"
#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/FreePages.h"
#include "Foundation/ProgramState.h"
#include "Foundation/System/Processes.h"
#include "Foundation/System/Signals.h"
#include "Foundation/System/Threads.h"
#include "Foundation/TextResourceNames.h"
#include "Kernels/Dynamic/AutoUpdates.h"
#include "Kernels/Dynamic/KeptExpressions.h"
#include "Kernels/Dynamic/KernelValues.h"
#include "Kernels/Dynamic/Trust.h"
#include "Kernels/Evaluation.h"
#include "Kernels/KernelService.h"
#include "Kernels/Launch/LaunchKernel.h"
#include "Menus/MenuBar.h"
#include "Notebook/View/NotebookWindow.h"
#include "Options/CellStyle.h"
#include "Options/CommandLine.h"
#include "Options/FrontEndValues.h"
#include "Options/GlobalStyles.h"
#include "Platform/Application.h"
#include "Platform/DesktopEvent.h"
#include "Platform/DesktopTheme.h"
#include "Platform/Devices/ControllerList.h"
#include "Platform/EventLoop.h"
#include "Platform/Exchange/SessionBus.h"
#include "Platform/PendingTasks.h"
#include "Platform/Sound/SoundOutput.h"
#include "Resources/InitFiles.h"
#include "Resources/Paths.h"
#include "Resources/Preferences.h"
#include "Resources/ResourceStartup.h"
#include "Resources/UserDirectories.h"
#include "Synaptor/Programs.h"

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <string>
#include <sys/resource.h>
#include <unistd.h>
#include <vector>

namespace {

// Expressions nest 4,096 deep, and a notebook of any program may.
constexpr rlim_t StackSize = rlim_t(64) << 20;
constexpr rlim_t OpenFiles = 4096;

void raiseLimit(decltype(RLIMIT_STACK) resource, rlim_t wanted)
{
    rlimit limit;
    if (getrlimit(resource, &limit) != 0 || limit.rlim_cur >= wanted)
        return;
    limit.rlim_cur = std::min(wanted, limit.rlim_max);
    setrlimit(resource, &limit);
}

// The program works in the user's home, so names get their place while it is known.
void resolveNotebooks()
{
    for (std::string& name : GetCommandLineChoices().notebooks)
        if (!name.empty() && !IsAbsoluteFileName(name) && name.find("://") == name.npos)
            name = std::filesystem::absolute(name);
}

// To connect is to hand objects and tables down: no work, in any order.
bool connectFloors()
{
    ConnectMessages();
    ConnectDesktop();
    ConnectSettings();
    InitDocuments();
    InitEvaluation();
    InitMenus();
    InitDialogCommands();
    InitSound();
    InitControllers();
    InitProgramCommands();
    InitQuitCommands();
    InitWindowCommands();
    return true;
}

bool readSettings()
{
    InitErrorReporting();
    CommandLineChoices const& choices = GetCommandLineChoices();
    if (!InitStartupDirectories({choices.topDirectory, choices.preferencesDirectory}))
        return false;
    Application::setIcon(GetStartupDirectories().top + "/SystemFiles/FrontEnd/Icon.png");
    std::error_code unreachable; // then the program stays where it was started
    std::filesystem::current_path(GetStartupDirectories().home, unreachable);
    InitCellStyles();
    RegisterFrontEndValueSymbols();
    RegisterResourceValues();
    LoadPreferences(InitPass::Early);
    if (!InitTextResources())
        return false;
    LoadSystemInitFiles(InitPass::Early);
    return true;
}

bool prepareLooks()
{
    FollowDesktopTheme();
    if (!InitFontTables())
        return false;
    InitContents();
    LoadSystemInitFiles(InitPass::Full);
    LoadPreferences(InitPass::Full);
    MarkStartupComplete();
    return true;
}

// A kernel may have started the program for itself.
bool connectParent()
{
    std::vector<std::string> const& words = GetCommandLineChoices().linkWords;
    return words.empty() || ConnectParentKernel(words);
}

// False when a document can't be opened.
bool showDocuments(std::span<std::string const> commandLine)
{
    SetUpMenus();
    LoadFrontEndInitFile();
    ParseCommandLine(commandLine, CommandLinePhase::Running);
    const bool areOpen = OpenStartDocuments(GetCommandLineChoices().notebooks);
    if (GetCommandLineChoices().bringToFront)
        Application::shared().setFrontmost(true);
    if (!HasParentKernel())
        AutoStartKernels();
    KeepProgramEvaluated();
    return areOpen;
}

// Each later step may use what the earlier ones have set up.
constexpr bool (*Steps[])() = {connectFloors, readSettings, prepareLooks};

bool start()
{
    for (auto const step : Steps)
        if (!step() || IsErrorDialogPending())
            return false;
    return true;
}

void reportSettings()
{
    // A computer without a user has none to lose.
    if (std::string const& path = UnwritableSettings(); !path.empty() && !NoDialogMode)
        ReportError(TextResource::preferencesNotSaved, path);
    ReportDamagedInitFiles();
    FlushErrorDialog(false);
}

void recoverNotebooks()
{
    if (NoDialogMode) // a script that ended too early is started again
        return;
    InitRecovery();
    OfferRecovery(AskToRecover);
}

// What can wait until the first window shows, one step in an idle pass.
constexpr struct
{
    char const* name;
    void (*run)();
} LaterSteps[] = {
    {"Scripting", StartScriptingService},
    {"Settings", reportSettings},
    {"Recovery", recoverNotebooks},
};

void planLaterSteps()
{
    for (auto step = std::rbegin(LaterSteps); step != std::rend(LaterSteps); ++step)
        AddPendingTask({.nextStep = [run = step->run] { return run(), true; }});
}

bool isSoundOver = true;

constexpr IdleTask IdleTasks[] = {
    {HandleQuitRequest},
    {ServiceKernels},
    {ReportShellCommandErrors},
    {[] { FlushErrorDialog(false); }}, // whatever has reported it has asked for this pass
    {AnswerQuestions},
    {ProcessAutoUpdates},
    {RefreshMenus},
    {SweepGrownStyleTables},
    {FreePages::giveBackAfterPeak},
    {[] { SavePreferences(false); }},
    {AskForTrust},
    {ServeSessionBus},
    {[] {
        if (RunOnePendingTask())
            RequestIdlePass();
    }},
};

}

int RunProgram(int argumentCount, char** arguments)
{
    raiseLimit(RLIMIT_STACK, StackSize);
    raiseLimit(RLIMIT_NOFILE, OpenFiles);
    std::vector<std::string> words(arguments + 1, arguments + argumentCount);
    if (char const* const more = std::getenv("QUORINIT"))
        for (std::string& word : SplitCommandWords(more))
            words.push_back(std::move(word));
    if (!ParseCommandLine(words, CommandLinePhase::BeforeSetUp))
        return GetCommandLineChoices().exitStatus;
    resolveNotebooks();
    if (NoDialogMode)
        setenv("QT_QPA_PLATFORM", "offscreen", true);

    Application& application = Application::shared();
    application.initialize(argumentCount, arguments);
    InstallSignalHandlers("quorvelline", RequestQuit);
    if (application.areKeysHeld(ShiftKey | AltKey))
        CleanStartFlag = true;
    int status = 1;
    if (start() && connectParent()) {
        // Without a display nobody would notice.
        if (showDocuments(words) || !NoDialogMode || HasParentKernel()) {
            planLaterSteps();
            SetIdleTasks(IdleTasks);
            RequestIdlePass();
            status = application.run();
        } else {
            FlushErrorDialog(false);
        }
        RemoveRecoveryFiles();
    } else {
        FlushErrorDialog(true);
    }
    SavePreferences(true);
    RemoveTemporaryDirectories();
    SYEndPrograms(ExprLinkEnvironment());
    EndShellCommands();
    ControllerSet::close();
    isSoundOver = EndSound();
    return status == 0 && AreErrorsPrinted() ? 1 : status; // whoever started it sees no dialogs
}

void EndProgram(int status)
{
    // The toolkit would wait for a sound server that does not answer.
    EndProcess(status, isSoundOver);
}
