#include "Files/FileThread.h"

#include "Files/Opening/Recovery.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Files/Reach.h"
#include "Foundation/TextResourceNames.h"
#include "Platform/Dialogs/Progress.h"
#include "Platform/EventUtilities.h"
#include "Platform/UserInterrupt.h"
#include "Resources/TextResources.h"

#include <cerrno>
#include <cstring>

bool IsUserTyping()
{
    return FindQueuedEvent([](DesktopEvent const& event) {
        return event.kind == EventKind::TextTyped ||
               (event.kind == EventKind::KeyDown && !(event.modifiers & CtrlKey));
    });
}

bool WaitForFileThread(TextResource text, std::function<bool()> const& hasEnded, std::string const& saved)
{
    // Whoever saves and then stops a calculation wants both.
    constexpr std::chrono::milliseconds briefly(700);
    constexpr std::chrono::seconds moment(1), patience(4);
    ProgressScope progress(String(GetTextResourceString(text)), ProgressDelay::Short, true);
    const auto start = std::chrono::steady_clock::now();
    bool isLong = false;
    while (!hasEnded()) {
        progress.show(0, 0);
        const auto waited = std::chrono::steady_clock::now() - start;
        // Many end a program that seems to stand still.
        if (!isLong && waited >= moment) {
            isLong = true;
            StartWritingRecoveryFiles();
        }
        if (waited >= briefly && HasUserInterrupted()) // or a time limit has passed
            return false;
        if (!saved.empty() && waited >= patience && IsUserTyping() && !IsInReach(saved)) {
            ReportError(TextResource::saveFailed, saved, std::strerror(ETIMEDOUT));
            return false;
        }
    }
    return true;
}
