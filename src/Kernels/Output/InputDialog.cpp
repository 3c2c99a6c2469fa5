#include "Kernels/Output/InputDialog.h"

#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/ProgramState.h"
#include "Foundation/String.h"
#include "Foundation/TextResourceNames.h"
#include "Kernels/Dynamic/DynamicTimeout.h"
#include "Kernels/InterruptProtocol.h"
#include "Options/CommandNumbers.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Commands.h"
#include "Platform/Dialogs/ItemDialog.h"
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
class InputDialog final : public ItemDialog
{
public:
    explicit InputDialog(Question question) : ItemDialog(DialogID::KernelInput)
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

    // The key that stops an evaluation also does so here.
    bool doCommand(CommandRecord const& record) override
    {
        if (record.command != CommandOrOption::EvaluatorAbort)
            return ItemDialog::doCommand(record);
        close();
        return true;
    }

private:
    void updateTitle() override
    {
        if (!questions.empty())
            PutKernelIntoTitle(*this, questions.front().origin.kernel);
    }
    void takeOverFromNew(ItemDialog& other) override
    {
        questions.push_back(std::move(static_cast<InputDialog&>(other).questions.front()));
    }
    // With its notebook. The kernel would wait for ever, or go on with an answer that nobody has given. Once
    // it has stopped, it would take the answer for another input.
    bool disposeOnClose() override
    {
        const KernelRef kernel = questions.empty() ? KernelRef() : questions.front().origin.kernel;
        while (!questions.empty())
            answer(true);
        if (kernel && kernel->isEvaluating()) {
            kernel->interrupt.wantsAbort = true;
            ServeInterrupts(kernel);
        }
        return isOver;
    }
    bool fillItems(bool) override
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
    bool itemUsed(int chosen, bool) override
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
        const String text = item(Item::Answer).text();
        SYPutFunction(link, isText ? "TextPacket" : "EnterTextPacket", 1);
        if (isCancelled)
            SYPutString(link, isText ? "" : "Abort[]");
        else
            SYPutUnicodeString(link, text.characters(), text.length());
        SYEndPacket(link);
        SYFlush(link);
        RequestIdlePass();
    }

    std::deque<Question> questions;
    bool isOver = false;
};

}

void AskForInput(PacketOrigin const& origin, InputKind kind, std::u16string const& question, Point size)
{
    ItemDialog* const dialog =
        ItemDialog::create(CountedRef<InputDialog>::make(Question{origin, kind, question}),
                           {.owner = WindowThatAsks(*origin.kernel),
                            .instanceKey = origin.kernel->number,
                            .geometry = {.margins = StyleOption::InputSettingsWindowMargins}});
    if (dialog && size.x > 0 && size.y > 0)
        dialog->sizeTo(size.x, size.y);
    if (dialog && NoDialogMode) {
        const String answer = dialog->item(Item::Cancel).text();
        ReportConsoleError(String(question).append(u" [").append(answer).append(u"]"), 0);
        dialog->cancel();
    } else if (dialog && origin.link == origin.kernel->links.waitedFor) {
        AskWhileWaiting(*dialog);
    }
}

void CloseInputDialog(Kernel const& kernel)
{
    if (ItemDialog* const dialog = QuestionOf(kernel, DialogID::KernelInput))
        static_cast<InputDialog*>(dialog)->finish();
}
