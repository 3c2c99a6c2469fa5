#include "Kernels/Output/InputDialog.h"

#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/NString.h"
#include "Foundation/ShellState.h"
#include "Foundation/TextResourceNames.h"
#include "Kernels/Dynamic/SlowKernel.h"
#include "Kernels/InterruptProtocol.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Dialogs/NoteDialog.h"
#include "Platform/EventLoop.h"

#include <deque>

namespace {

namespace Item = KernelInputItem;

struct Question
{
    PacketOrigin origin;
    InputKind kind;
    std::u16string text;
};

// Shows the first question of a kernel that has asked several.
class InputDialog final : public NoteDialog
{
public:
    explicit InputDialog(Question question) : NoteDialog(DialogID::KernelInput)
    {
        questions.push_back(std::move(question));
    }

    // Until the task is done, the answer may have to be mended.
    void finish()
    {
        const bool hasKeys = isActive();
        questions.clear();
        isOver = true;
        close();
        if (hasKeys && owner())
            owner()->select(); // some desktops would turn to what has come up last
    }

private:
    void updateTitle() override
    {
        if (!questions.empty())
            PutKernelIntoTitle(*this, questions.front().origin.kernel);
    }
    void copyFunction(NoteDialog& other) override
    {
        questions.push_back(std::move(static_cast<InputDialog&>(other).questions.front()));
    }
    // With its notebook. The kernel would wait for ever, or go on with an answer that nobody has given.
    bool disposeOnClose() override
    {
        const KernelRef kernel = questions.empty() ? KernelRef() : questions.front().origin.kernel;
        if (kernel && kernel->isEvaluating()) {
            kernel->interrupt.wantsAbort = true;
            ServeInterrupts(kernel);
        }
        while (!questions.empty())
            answer(true);
        return isOver;
    }
    bool initFunction(bool, bool) override
    {
        if (questions.size() == 1)
            showQuestion();
        return true;
    }
    void showQuestion()
    {
        Question const& question = questions.front();
        updateTitle();
        item(Item::Question).setText(question.text);
        setFocus(&item(Item::Answer));
        TaskRef const& task = question.origin.task;
        const std::optional<int> error = task ? std::exchange(task->syntaxErrorPosition, {}) : std::nullopt;
        if (!error) {
            item(Item::Answer).setText({});
            return;
        }
        // The text that could not be read is there again.
        item(Item::Answer).selectText(*error, *error);
        ReportError(TextResource::syntaxErrorInAnswer);
    }
    bool itemsFunction(int chosen, bool) override
    {
        if (chosen != Item::OK && chosen != Item::Cancel && chosen != CancelItem)
            return false;
        if (!questions.empty())
            answer(chosen != Item::OK);
        if (questions.empty())
            return true;
        showQuestion();
        return false;
    }
    void answer(bool isCancelled)
    {
        const Question question = std::move(questions.front());
        questions.pop_front();
        if (!question.origin.holder())
            return; // the kernel has gone
        SYLink* const link = question.origin.link;
        const bool isText = question.kind == InputKind::Text;
        const NString text = item(Item::Answer).text();
        SYPutFunction(link, isText ? "TextPacket" : "EnterTextPacket", 1);
        if (isCancelled)
            SYPutString(link, isText ? "" : "Abort[]");
        else
            SYPutUnicodeString(link, text.characters(), text.length());
        SYEndPacket(link);
        SYFlush(link);
        PostTickleEvent();
    }

    std::deque<Question> questions;
    bool isOver = false;
};

}

void AskForInput(PacketOrigin const& origin, InputKind kind, std::u16string const& question, NPoint size)
{
    NoteDialog* const dialog =
        NoteDialog::create(FERef<InputDialog>::make(Question{origin, kind, question}),
                           {.owner = WindowThatAsks(*origin.kernel),
                            .instanceKey = origin.kernel->number,
                            .geometry = {.margins = CellStyleCommand::InputSettingsWindowMargins}});
    if (dialog && size.x > 0 && size.y > 0)
        dialog->sizeTo(size.x, size.y);
    if (dialog && NoDialogMode) {
        const NString answer = dialog->item(Item::Cancel).text();
        ReportConsoleError(NString(question).append(u" [").append(answer).append(u"]"), 0);
        dialog->cancel();
    } else if (dialog && origin.link == origin.kernel->links.waitedFor) {
        AskWhileWaiting(*dialog);
    }
}

void CloseInputDialog(Kernel const& kernel)
{
    if (NoteDialog* const dialog = QuestionOf(kernel, DialogID::KernelInput))
        static_cast<InputDialog*>(dialog)->finish();
}
