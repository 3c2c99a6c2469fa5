#include "Application/Quitting.h"

#include "Files/Opening/Documents.h"
#include "Foundation/ShellState.h"
#include "Kernels/Launch/LaunchKernel.h"
#include "Kernels/UserInterrupt.h"
#include "Notebook/NotebookWindows.h"
#include "Options/CommandNumbers.h"
#include "Platform/Commands.h"
#include "Platform/EventLoop.h"
#include "Platform/MacQuorvelline.h"
#include "Platform/ModalDialogs.h"

#include <atomic>
#include <utility>

namespace {

std::atomic<bool> IsQuitRequested = false;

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
    if (CloseAllNotebooks(true))
        MacQuorvelline::shared().quit();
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
    static constexpr CommandHandler Handlers[] = {{NMenuCommand::FrontEndQuit, NMenuCommand::FrontEndQuit,
                                                   [](CommandCall&) { return RequestQuit(), true; }}};
    AddCommandHandlers(Handlers);
    SetQuitRequest(RequestQuit);
}
