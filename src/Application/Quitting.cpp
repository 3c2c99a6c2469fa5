#include "Application/Quitting.h"

#include "Files/Opening/Documents.h"
#include "Foundation/ShellState.h"
#include "Notebook/NotebookWindows.h"
#include "Platform/Commands.h"
#include "Platform/EventLoop.h"
#include "Platform/MacQuorvelline.h"

#include <atomic>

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
    const bool isOver = IsQuitRequested || (!ServerMode && !isAnythingToSee());
    // An open question is answered first.
    if (!isOver || IsNestedModalLoop())
        return;
    IsQuitRequested = false;
    if (CloseAllNotebooks(true))
        MacQuorvelline::shared().quit();
}

void InitQuitCommands()
{
    static constexpr CommandHandler Handlers[] = {{NMenuCommand::FrontEndQuit, NMenuCommand::FrontEndQuit,
                                                   [](CommandCall&) { return RequestQuit(), true; }}};
    AddCommandHandlers(Handlers);
}
