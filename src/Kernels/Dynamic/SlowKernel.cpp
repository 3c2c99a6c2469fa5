#include "Kernels/Dynamic/SlowKernel.h"

#include "Foundation/ShellState.h"
#include "Foundation/System/NTimer.h"
#include "Options/Dynamic/DynamicState.h"
#include "Platform/Dialogs/NoteDialog.h"
#include "Platform/WriterFirst.h"

#include <algorithm>
#include <utility>

namespace {

using Clock = std::chrono::steady_clock;

Clock::duration waited{};
bool isAsking = false;
Clock::time_point lastQuestion; // what the user takes to answer does not count

// With a link it goes as soon as the kernel has answered.
class SlowDialog final : public NoteDialog
{
public:
    explicit SlowDialog(SYLink* link)
        : NoteDialog(link ? DialogID::AbortDynamic : DialogID::DisableDynamic), link(link)
    {}

    bool isGivenUp = false;

private:
    bool initFunction(bool, bool) override
    {
        if (!link)
            return true;
        constexpr double interval = 0.5;
        timer = std::make_unique<NCallbackTimer>(interval, true, [this](NCallbackTimer&) {
            if (SYReady(link))
                close();
        });
        return true;
    }
    bool itemsFunction(int chosen, bool) override
    {
        isGivenUp = chosen == AbortDynamicItem::Disable || chosen == CancelItem;
        return isGivenUp || chosen == AbortDynamicItem::Continue;
    }

    SYLink* const link;
    std::unique_ptr<NCallbackTimer> timer;
};

bool isGivenUp(SYLink* link)
{
    const WriterFirst writerFirst;
    const FERef<SlowDialog> dialog = FERef<SlowDialog>::make(link);
    if (NoteDialog::create(dialog, {.isShown = false, .alwaysNew = true}))
        AskWhileWaiting(*dialog);
    return dialog->isGivenUp;
}

bool canAsk()
{
    return !ServerMode && !NoDialogMode;
}

}

void AskWhileWaiting(NoteDialog& dialog)
{
    const bool wasAsking = std::exchange(isAsking, true);
    dialog.runModal();
    isAsking = wasAsking;
    lastQuestion = Clock::now();
    waited = {};
}

bool IsAskingWhileWaiting()
{
    return isAsking;
}

bool SlowKernel::isPatienceOver() const
{
    return Clock::now() - std::max(start, lastQuestion) > patience;
}

bool SlowKernel::goesOn(KernelRef kernel, SYLink* link)
{
    if (canAsk() && !isGivenUp(link))
        return bool(kernel);
    SetGlobalDynamicUpdating(false);
    if (kernel)
        SYPutMessage(link, SYMessageAbort);
    return false;
}

void BeginWaitingForValues()
{
    waited = {};
}

void CountWaiting(Clock::time_point start, double limit)
{
    waited += Clock::now() - std::max(start, lastQuestion);
    const bool isTooLong = std::chrono::duration<double>(waited).count() > 2 * limit;
    if (isTooLong && canAsk() && !NoteDialog::isModalRunning() && isGivenUp(nullptr))
        SetGlobalDynamicUpdating(false);
}
