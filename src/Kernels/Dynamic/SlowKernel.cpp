#include "Kernels/Dynamic/SlowKernel.h"

#include "Foundation/ShellState.h"
#include "Foundation/System/NTimer.h"
#include "Options/Dynamic/DynamicState.h"
#include "Platform/Dialogs/NoteDialog.h"

namespace {

class SlowDialog final : public NoteDialog
{
public:
    explicit SlowDialog(SYLink* link) : NoteDialog(DialogID::AbortDynamic), link(link) {}

    bool isGivenUp = false;

private:
    bool initFunction(bool, bool) override
    {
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
    if (ServerMode || NoDialogMode)
        return true;
    const FERef<SlowDialog> dialog = FERef<SlowDialog>::make(link);
    if (NoteDialog::create(dialog, {.alwaysNew = true}))
        dialog->runModal();
    return dialog->isGivenUp;
}

}

bool SlowKernel::goesOn(KernelRef kernel, SYLink* link)
{
    if (!isGivenUp(link)) {
        beginAnew();
        return bool(kernel);
    }
    SetGlobalDynamicUpdating(false);
    if (kernel)
        SYPutMessage(link, SYMessageAbort);
    return false;
}
