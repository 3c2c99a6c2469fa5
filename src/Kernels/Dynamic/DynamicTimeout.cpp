#include "Kernels/Dynamic/DynamicTimeout.h"

#include "Foundation/ProgramState.h"
#include "Foundation/System/CallbackTimer.h"
#include "Foundation/Temporarily.h"
#include "Options/Dynamic/DynamicState.h"
#include "Platform/Dialogs/ItemDialog.h"
#include "Platform/WriterFirst.h"

#include <algorithm>

namespace {

using Clock = std::chrono::steady_clock;

Clock::duration waited{};
bool isAsking = false;
Clock::time_point lastQuestion; // what the user takes to answer does not count

// With a link it goes as soon as the kernel has answered.
class SlowDialog final : public ItemDialog
{
public:
    explicit SlowDialog(SYLink* link)
        : ItemDialog(link ? DialogID::AbortDynamic : DialogID::DisableDynamic), link(link)
    {}

    bool isGivenUp = false;

private:
    bool fillItems(bool) override
    {
        if (!link)
            return true;
        constexpr double interval = 0.5;
        timer = std::make_unique<CallbackTimer>(interval, true, [this](CallbackTimer&) {
            if (SYReady(link))
                close();
        });
        return true;
    }
    bool itemUsed(int chosen, bool) override
    {
        isGivenUp = chosen == AbortDynamicItem::Disable || chosen == CancelItem;
        return isGivenUp || chosen == AbortDynamicItem::Continue;
    }

    SYLink* const link;
    std::unique_ptr<CallbackTimer> timer;
};

bool isGivenUp(SYLink* link)
{
    const WriterFirst writerFirst;
    const CountedRef<SlowDialog> dialog = CountedRef<SlowDialog>::make(link);
    if (ItemDialog::create(dialog, {.isShown = false, .alwaysNew = true}))
        AskWhileWaiting(*dialog);
    return dialog->isGivenUp;
}

bool canAsk()
{
    return !ServerMode && !NoDialogMode;
}

}

void AskWhileWaiting(ItemDialog& dialog)
{
    const Temporarily asking(isAsking, true);
    dialog.runModal();
    lastQuestion = Clock::now();
    waited = {};
}

bool IsAskingWhileWaiting()
{
    return isAsking;
}

bool DynamicTimeout::isPatienceOver() const
{
    return Clock::now() - std::max(start, lastQuestion) > patience;
}

bool DynamicTimeout::goesOn(KernelRef kernel, SYLink* link)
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
    if (isTooLong && canAsk() && !ItemDialog::isModalRunning() && isGivenUp(nullptr))
        SetGlobalDynamicUpdating(false);
}
