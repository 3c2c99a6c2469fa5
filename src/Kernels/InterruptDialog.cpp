#include "Kernels/InterruptProtocol.h"
#include "Kernels/Kernel.h"
#include "Notebook/Notebook.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Dialogs/NoteDialog.h"
#include "Platform/EventLoop.h"

#include <string_view>

namespace {

namespace Item = KernelInterruptItem;

constexpr struct
{
    int item;
    std::string_view answer, answerWhenBlocked;
} Answers[] = {
    {Item::Continue, "c", "c"},  {Item::AbortCommand, "a", "b"}, {Item::EnterInspector, "i", "i"},
    {Item::RetryLink, "r", "r"}, {Item::AbortLink, "a", "a"},    {Item::CloseLink, "k", "k"},
};

class InterruptDialog final : public NoteDialog
{
public:
    InterruptDialog(Kernel const& kernel, InterruptKind kind)
        : NoteDialog(DialogID::KernelInterrupt), kernel(kernel), kind(kind)
    {}

private:
    bool isBlocked() const { return kind != InterruptKind::Ordinary; }

    void copyFunction(NoteDialog& other) override
    {
        kernel = static_cast<InterruptDialog&>(other).kernel;
        kind = static_cast<InterruptDialog&>(other).kind;
        enableItems();
    }
    bool initFunction(bool, bool) override
    {
        PutKernelIntoTitle(*this, *kernel);
        enableItems();
        return true;
    }
    void enableItems()
    {
        const bool hasLinkChoices = kind == InterruptKind::LinkRead || kind == InterruptKind::LinkWrite;
        item(Item::EnterInspector).setEnabled(!isBlocked());
        for (const int choice : {Item::RetryLink, Item::AbortLink, Item::CloseLink})
            item(choice).setEnabled(hasLinkChoices);
    }
    bool itemsFunction(int chosen, bool) override
    {
        if (chosen == CancelItem)
            chosen = Item::Continue;
        for (auto const& [number, answer, answerWhenBlocked] : Answers)
            if (number == chosen) {
                if (kernel)
                    answerMenu(isBlocked() ? answerWhenBlocked : answer);
                PostTickleEvent();
                return true;
            }
        return false;
    }

    void answerMenu(std::string_view answer)
    {
        if (answer == "a" || answer == "b")
            ClearQueue(*kernel);
        kernel->interrupt.menuAnswer = answer;
    }

    KernelRef kernel;
    InterruptKind kind;
};

}

void ShowInterruptDialog(InterruptKind kind, Kernel& kernel)
{
    InterruptProtocol const& asked = kernel.interrupt;
    const bool isAnswered = asked.wantsAbort || asked.wantsSubsession || asked.wantsReturn;
    if (!isAnswered)
        NoteDialog::create(FERef<InterruptDialog>::make(kernel, kind),
                           {.instanceKey = kernel.number,
                            .geometry = {.margins = CellStyleCommand::InterruptSettingsWindowMargins}});
}

void PutKernelIntoTitle(NoteDialog& dialog, Kernel const& kernel)
{
    dialog.updateTitle();
    NString title(kernel.name);
    dialog.setTitle(title.append(u" ").append(dialog.getTitle()));
}

void CloseInterruptDialog(Kernel& kernel)
{
    if (NoteDialog* const dialog = FindDialogWindow(DialogID::KernelInterrupt, nullptr, kernel.number))
        dialog->close();
}
