#include "Application/Quitting.h"

#include "Files/Opening/Documents.h"
#include "Foundation/ShellState.h"
#include "Foundation/TextResourceNames.h"
#include "Kernels/KernelRequests.h"
#include "Kernels/Launch/LaunchKernel.h"
#include "Notebook/Clipboard/SystemClipboard.h"
#include "Notebook/NotebookWindows.h"
#include "Options/CommandNumbers.h"
#include "Options/GlobalStyles.h"
#include "Platform/Commands.h"
#include "Platform/Dialogs/MacAlert.h"
#include "Platform/EventLoop.h"
#include "Platform/Exchange/MacDrag.h"
#include "Platform/MacQuorvelline.h"
#include "Platform/ModalDialogs.h"

#include <atomic>
#include <utility>

namespace {

std::atomic<bool> IsQuitRequested = false;

// Other programs can paste it afterwards. A large one is kept only when the user wants that.
void leaveClipboard()
{
    const int limit = GetCellStyleInteger(GetGlobalCellStyle(), CellStyleCommand::ClipboardWarningThreshold);
    const bool isAskedAbout = !NoDialogMode && limit > 0 && OwnsSystemScrap() &&
                              ApplicationClipboard().expression().size() > std::size_t(limit);
    if (isAskedAbout && !zAlert(TextResource::keepClipboardText, TextResource::noMessage))
        PutSystemScrap({});
}

bool quitAtOnce(CommandCall&)
{
    AbandonAllNotebooks();
    MacQuorvelline::shared().quit();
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
    PostTickleEvent();
}

void HandleQuitRequest()
{
    const bool isOver = IsQuitRequested || (!ServerMode && !HasParentKernel() && !isAnythingToSee());
    if (!isOver)
        return;
    static bool isWaiting = false;
    if (IsModalLoopRunning()) {
        // The open question is answered first.
        if (!std::exchange(isWaiting, true))
            BringModalDialogForward();
        return;
    }
    isWaiting = false;
    if (CloseAllNotebooks(true)) {
        leaveClipboard();
        MacQuorvelline::shared().quit();
    }
    // Who cancels has answered for all that came meanwhile.
    IsQuitRequested = false;
}

bool SaveForLogOut()
{
    if (IsModalLoopRunning()) {
        BringModalDialogForward();
        return false;
    }
    return CloseAllNotebooks(true);
}

void InitQuitCommands()
{
    static constexpr CommandHandler Handlers[] = {
        {NMenuCommand::FrontEndQuit, [](CommandCall&) { return RequestQuit(), true; }},
        {NMenuCommand::FrontEndQuitNonInteractive, quitAtOnce},
    };
    AddCommandHandlers(Handlers);
    SetQuitRequest(RequestQuit);
}
