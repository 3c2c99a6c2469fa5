#include "Application/Quitting.h"

#include "Files/Opening/Documents.h"
#include "Files/Opening/Recovery.h"
#include "Foundation/ProgramState.h"
#include "Foundation/TextResourceNames.h"
#include "Foundation/Time1900.h"
#include "Kernels/KernelRequests.h"
#include "Kernels/Launch/LaunchKernel.h"
#include "Notebook/ChangeTime.h"
#include "Notebook/Clipboard/SystemClipboard.h"
#include "Notebook/NotebookWindows.h"
#include "Options/CommandNumbers.h"
#include "Options/GlobalStyles.h"
#include "Platform/Application.h"
#include "Platform/Commands.h"
#include "Platform/DesktopWindow.h"
#include "Platform/Dialogs/DesktopAlert.h"
#include "Platform/EventLoop.h"
#include "Platform/Exchange/ExchangedData.h"
#include "Platform/ModalDialogs.h"

#include <algorithm>
#include <atomic>
#include <utility>

namespace {

std::atomic<bool> IsQuitRequested = false;

// Other programs can paste it afterwards. A large one is kept only when the user wants that.
void leaveClipboard()
{
    const int limit = GetCellStyleInteger(GetGlobalCellStyle(), StyleOption::ClipboardWarningThreshold);
    const bool isAskedAbout = !NoDialogMode && limit > 0 && OwnsSystemClipboard() &&
                              ApplicationClipboard().expression().size() > std::size_t(limit);
    if (!isAskedAbout)
        return;
    if (AskYesOrNo(TextResource::keepClipboardText, TextResource::noMessage))
        RenderPromisedData();
    else
        PutSystemClipboard({});
}

// The user has settled what becomes of all changes. Another program may still cancel the log-out, so that
// does not hold for long, nor for later changes.
double settled = 0;

bool isSettled()
{
    constexpr double longestLogOut = 120;
    const double passed = GetSteadyTime1900() - settled;
    const auto isUntouched = [passed](DesktopWindow const* window) {
        return SecondsSinceChange(*window->notebook()) >= passed;
    };
    return passed < longestLogOut &&
           std::ranges::all_of(MatchingWindows(NotebookWindows | PaletteWindows | HiddenWindowsToo),
                               isUntouched);
}

// What was said for a log-out is no answer here.
bool quitAsUser(CommandCall&)
{
    settled = 0;
    RequestQuit();
    return true;
}

bool quitAtOnce(CommandCall&)
{
    AbandonAllNotebooks();
    Application::shared().quit();
    return true;
}

bool isAnythingToSee()
{
    return !MatchingWindows(NotebookWindows | PaletteWindows | OtherWindows).empty();
}

}

void RequestQuit()
{
    IsQuitRequested = true;
    RequestIdlePass();
}

void HandleQuitRequest()
{
    const bool isOver = IsQuitRequested || (!ServerMode && !HasParentKernel() && !isAnythingToSee());
    if (!isOver)
        return;
    WriteRecoveryFiles(); // nobody may have the time to answer
    static bool isWaiting = false;
    if (IsModalLoopRunning()) {
        // The open question is answered first.
        if (!std::exchange(isWaiting, true))
            BringModalDialogForward();
        return;
    }
    isWaiting = false;
    if (isSettled() || SettleAllChanges()) {
        AbandonAllNotebooks();
        leaveClipboard();
        Application::shared().quit();
    }
    // Who cancels has answered for all that came meanwhile.
    IsQuitRequested = false;
}

bool SaveForLogOut()
{
    WriteRecoveryFiles();
    if (IsModalLoopRunning()) {
        BringModalDialogForward();
        return false;
    }
    const bool isDone = SettleAllChanges();
    settled = isDone ? GetSteadyTime1900() : 0;
    return isDone;
}

void InitQuitCommands()
{
    static constexpr CommandHandler Handlers[] = {
        {CommandOrOption::FrontEndQuit, quitAsUser},
        {CommandOrOption::FrontEndQuitNonInteractive, quitAtOnce},
    };
    AddCommandHandlers(Handlers);
    SetQuitRequest(RequestQuit);
}
