#include "Foundation/ProgramState.h"
#include "Foundation/Text/UTF8.h"
#include "Kernels/InterruptProtocol.h"
#include "Kernels/Kernel.h"
#include "Notebook/Notebook.h"
#include "Options/CommandNumbers.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Commands.h"
#include "Platform/Dialogs/DialogTable.h"
#include "Platform/Dialogs/ItemDialog.h"
#include "Platform/EventLoop.h"

#include <algorithm>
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

class InterruptDialog final : public ItemDialog
{
public:
    InterruptDialog(Kernel const& kernel, InterruptKind kind)
        : ItemDialog(DialogID::KernelInterrupt), kernel(kernel), kind(kind)
    {}

    // The key that stops an evaluation also does so here.
    bool doCommand(CommandRecord const& record) override
    {
        if (record.command != CommandOrOption::EvaluatorAbort || !kernel)
            return ItemDialog::doCommand(record);
        AbortEvaluation(*kernel);
        return true;
    }

private:
    void updateTitle() override { PutKernelIntoTitle(*this, kernel); }
    // Its window may be closed without an answer. The kernel would wait for ever.
    bool disposeOnClose() override
    {
        if (kernel && kernel->interrupt.isAtMenu && kernel->interrupt.menuAnswer.empty())
            itemUsed(CancelItem, false);
        return true;
    }
    bool isBlocked() const { return kind != InterruptKind::Ordinary; }

    void takeOverFromNew(ItemDialog& other) override
    {
        kernel = static_cast<InterruptDialog&>(other).kernel;
        kind = static_cast<InterruptDialog&>(other).kind;
        showItems();
        fitToItems();
    }
    bool fillItems(bool) override
    {
        showItems();
        return true;
    }
    void showItems()
    {
        const bool hasLinkChoices = kind == InterruptKind::LinkRead || kind == InterruptKind::LinkWrite;
        setItemVisible(Item::EnterInspector, !isBlocked());
        for (const int choice : {Item::RetryLink, Item::AbortLink, Item::CloseLink})
            setItemVisible(choice, hasLinkChoices);
    }
    bool itemUsed(int chosen, bool) override
    {
        if (chosen == CancelItem)
            chosen = Item::Continue;
        for (auto const& [number, answer, answerWhenBlocked] : Answers)
            if (number == chosen) {
                if (kernel)
                    answerMenu(isBlocked() ? answerWhenBlocked : answer);
                RequestIdlePass();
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
    if (isAnswered)
        return;
    ItemDialog* const dialog =
        ItemDialog::create(CountedRef<InterruptDialog>::make(kernel, kind),
                           {.owner = WindowThatAsks(kernel),
                            .instanceKey = kernel.number,
                            .geometry = {.margins = StyleOption::InterruptSettingsWindowMargins}});
    if (dialog && NoDialogMode)
        dialog->cancel();
}

// The cell comes into view: of sixty integrals nobody knows which one is meant.
DesktopWindow* WindowThatAsks(Kernel& kernel)
{
    KernelTask const* const task = kernel.currentTask();
    Notebook* const notebook = task ? task->place.notebook.get() : nullptr;
    if (!notebook || !notebook->display)
        return nullptr;
    if (Cell* const cell = task->place.listedCell()) {
        const RememberedSelection selection = RememberSelection(*notebook);
        SelectBracket(*notebook, *cell);
        notebook->display->scrollToSelection();
        RestoreSelection(*notebook, selection);
    }
    return notebook->window();
}

ItemDialog* QuestionOf(Kernel const& kernel, DialogID dialog)
{
    const std::vector<ItemDialog*> open = OpenDialogs();
    const auto found = std::ranges::find_if(open, [&](ItemDialog const* each) {
        return each->dialogID() == dialog && each->instanceKey() == kernel.number;
    });
    return found == open.end() ? nullptr : *found;
}

void PutKernelIntoTitle(ItemDialog& dialog, KernelRef const& kernel)
{
    if (!kernel)
        return;
    String title(kernel->name);
    dialog.setTitle(title.append(u" ").append(FromUTF8(FindDialogRow(dialog.dialogID())->title)));
}

void CloseInterruptDialog(Kernel& kernel)
{
    if (ItemDialog* const dialog = QuestionOf(kernel, DialogID::KernelInterrupt))
        dialog->close();
}
