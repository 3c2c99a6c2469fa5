#include "Files/FileThread.h"

#include "Platform/Dialogs/Progress.h"
#include "Platform/EventUtilities.h"
#include "Platform/UserInterrupt.h"
#include "Resources/TextResources.h"

bool WaitForFileThread(TextResource text, std::function<bool()> const& hasEnded)
{
    ProgressScope progress(NString(GetTextResourceString(text)), ProgressDelay::Short, true);
    while (!hasEnded()) {
        progress.show(0, 0);
        if (CommandPeriodPending() || IsUserInterrupting()) // or a time limit has passed
            return false;
    }
    return true;
}
