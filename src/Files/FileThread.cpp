#include "Files/FileThread.h"

#include "Files/Opening/Recovery.h"
#include "Platform/Dialogs/Progress.h"
#include "Platform/EventUtilities.h"
#include "Platform/UserInterrupt.h"
#include "Resources/TextResources.h"

bool WaitForFileThread(TextResource text, std::function<bool()> const& hasEnded)
{
    ProgressScope progress(NString(GetTextResourceString(text)), ProgressDelay::Short, true);
    const auto start = std::chrono::steady_clock::now();
    bool isLong = false;
    while (!hasEnded()) {
        progress.show(0, 0);
        // Many end a program that seems to stand still.
        constexpr std::chrono::seconds moment(1);
        if (!isLong && std::chrono::steady_clock::now() - start >= moment) {
            isLong = true;
            StartKeepingChanges();
        }
        if (CommandPeriodPending() || IsUserInterrupting()) // or a time limit has passed
            return false;
    }
    return true;
}
