#include "Foundation/ShellState.h"
#include "Foundation/Text/UTF8.h"
#include "Kernels/InterruptProtocol.h"
#include "Kernels/Kernel.h"
#include "Notebook/Notebook.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Dialogs/DialogTable.h"
#include "Platform/Dialogs/NoteDialog.h"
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

class InterruptDialog final : public NoteDialog
{
public:
    InterruptDialog(Kernel const& kernel, InterruptKind kind)
        : NoteDialog(DialogID::KernelInterrupt), kernel(kernel), kind(kind)
    {}

private:
    void updateTitle() override { PutKernelIntoTitle(*this, kernel); }
    // Its window may be closed without an answer. The kernel would wait for ever.
    bool disposeOnClose() override
    {
        if (kernel && kernel->interrupt.isAtMenu && kernel->interrupt.menuAnswer.empty())
            itemsFunction(CancelItem, false);
        return true;
    }
    bool isBlocked() const { return kind != InterruptKind::Ordinary; }

    void copyFunction(NoteDialog& other) override
    {
        kernel = static_cast<InterruptDialog&>(other).kernel;
        kind = static_cast<InterruptDialog&>(other).kind;
        showItems();
        fitToItems();
    }
    bool initFunction(bool, bool) override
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
    if (isAnswered)
        return;
    NoteDialog* const dialog =
        NoteDialog::create(FERef<InterruptDialog>::make(kernel, kind),
                           {.owner = WindowThatAsks(kernel),
                            .instanceKey = kernel.number,
                            .geometry = {.margins = CellStyleCommand::InterruptSettingsWindowMargins}});
    if (dialog && NoDialogMode)
        dialog->cancel();
}

// The cell comes into view: of sixty integrals nobody knows which one is meant.
MacWindow* WindowThatAsks(Kernel& kernel)
{
    KernelTask const* const task = kernel.currentTask();
    Notebook* const notebook = task ? task->place.notebook.get() : nullptr;
    if (!notebook || !notebook->display)
        return nullptr;
    if (cellRecord* const cell = task->place.listedCell()) {
        const SavedSelection selection = NoteSaveSelection(*notebook);
        NoteSelectBracket(*notebook, *cell);
        notebook->display->scrollToSelection();
        NoteRestoreSelection(*notebook, selection);
    }
    return notebook->window();
}

NoteDialog* QuestionOf(Kernel const& kernel, DialogID dialog)
{
    const std::vector<NoteDialog*> open = OpenDialogs();
    const auto found = std::ranges::find_if(open, [&](NoteDialog const* each) {
        return each->dialogID() == dialog && each->instanceKey() == kernel.number;
    });
    return found == open.end() ? nullptr : *found;
}

void PutKernelIntoTitle(NoteDialog& dialog, KernelRef const& kernel)
{
    if (!kernel)
        return;
    NString title(kernel->name);
    dialog.setTitle(title.append(u" ").append(FromUTF8(FindDialogRow(dialog.dialogID())->title)));
}

void CloseInterruptDialog(Kernel& kernel)
{
    if (NoteDialog* const dialog = QuestionOf(kernel, DialogID::KernelInterrupt))
        dialog->close();
}
