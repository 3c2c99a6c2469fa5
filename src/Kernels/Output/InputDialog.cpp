#include "Kernels/Output/InputDialog.h"

#include "Foundation/Errors/Messages.h"
#include "Foundation/NString.h"
#include "Foundation/ShellState.h"
#include "Foundation/TextResourceNames.h"
#include "Kernels/InterruptProtocol.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Dialogs/NoteDialog.h"
#include "Platform/EventLoop.h"

namespace {

namespace Item = KernelInputItem;

class InputDialog final : public NoteDialog
{
public:
    InputDialog(PacketOrigin const& origin, InputKind kind, std::u16string question)
        : NoteDialog(DialogID::KernelInput), origin(origin), kind(kind), question(std::move(question))
    {}

    // Until the task is done, the answer may have to be mended.
    void finish()
    {
        isOver = true;
        close();
    }

private:
    void copyFunction(NoteDialog& other) override
    {
        auto& next = static_cast<InputDialog&>(other);
        origin = next.origin;
        kind = next.kind;
        question = next.question;
    }
    // Its window may be closed without an answer. The kernel would wait for ever.
    bool disposeOnClose() override
    {
        if (!isOver && !std::exchange(isAnswered, true))
            answer(true);
        return isOver;
    }
    bool initFunction(bool, bool) override
    {
        isAnswered = false;
        PutKernelIntoTitle(*this, *origin.kernel);
        item(Item::Question).setText(question);
        setFocus(&item(Item::Answer));
        const std::optional<int> error =
            origin.task ? std::exchange(origin.task->syntaxErrorPosition, {}) : std::nullopt;
        if (!error) {
            item(Item::Answer).setText({});
            return true;
        }
        // The text that could not be read is there again.
        item(Item::Answer).selectText(*error, *error);
        ReportError(TextResource::syntaxErrorInAnswer);
        return true;
    }
    bool itemsFunction(int chosen, bool) override
    {
        if (chosen != Item::OK && chosen != Item::Cancel && chosen != CancelItem)
            return false;
        if (!std::exchange(isAnswered, true))
            answer(chosen != Item::OK);
        return true;
    }
    void answer(bool isCancelled)
    {
        if (!origin.holder())
            return; // the kernel has gone
        SYLink* const link = origin.link;
        const NString text = item(Item::Answer).text();
        SYPutFunction(link, kind == InputKind::Text ? "TextPacket" : "EnterTextPacket", 1);
        if (isCancelled)
            SYPutString(link, kind == InputKind::Text ? "" : "Abort[]");
        else
            SYPutUnicodeString(link, text.characters(), text.length());
        SYEndPacket(link);
        SYFlush(link);
        PostTickleEvent();
    }

    PacketOrigin origin;
    InputKind kind;
    std::u16string question;
    bool isAnswered = false, isOver = false;
};

}

void AskForInput(PacketOrigin const& origin, InputKind kind, std::u16string const& question, NPoint size)
{
    NoteDialog* const dialog =
        NoteDialog::create(FERef<InputDialog>::make(origin, kind, question),
                           {.owner = WindowThatAsks(*origin.kernel),
                            .instanceKey = origin.kernel->number,
                            .geometry = {.margins = CellStyleCommand::InputSettingsWindowMargins}});
    if (dialog && size.x > 0 && size.y > 0)
        dialog->sizeTo(size.x, size.y);
    if (dialog && NoDialogMode)
        dialog->cancel();
}

void CloseInputDialog(Kernel const& kernel)
{
    if (NoteDialog* const dialog = QuestionOf(kernel, DialogID::KernelInput))
        static_cast<InputDialog*>(dialog)->finish();
}
