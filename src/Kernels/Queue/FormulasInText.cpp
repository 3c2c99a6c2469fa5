#include "Kernels/Queue/FormulasInText.h"

#include "Boxes/EmbeddedCell.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/EvaluationInput.h"
#include "Cells/Styled/TextObjects.h"
#include "Editing/Syntax/NeededBrackets.h"
#include "Foundation/NString.h"
#include "Kernels/Queue/EvaluationQueue.h"
#include "Synaptor/LinkText.h"
#include "Synaptor/Synaptor.h"
#include "Text/VXRec.h"

#include <algorithm>

namespace {

cellRecord* formulaIn(FormatRec const& run)
{
    EmbeddedCell* const inside = run.object ? run.object->cell() : nullptr;
    return inside && inside->cell().type == CellType::Typeset ? &inside->cell() : nullptr;
}

// What of the cell is sent; null for boxes, and where no formula is among it.
struct SentText
{
    SentText(KernelTask const& task, CellContent* content)
    {
        text = content && !content->boxTree() ? content->styledText() : nullptr;
        if (!text)
            return;
        const bool isPart = std::holds_alternative<std::string>(task.content);
        start = isPart ? task.savedSelection.range.start : 0;
        end = isPart ? std::min(task.savedSelection.range.end, text->length()) : text->length();
        for (FormatRec const& run : text->runs().all())
            if (cellRecord* const formula = run.start >= start && run.start < end ? formulaIn(run) : nullptr)
                formulas.emplace_back(*formula);
        if (formulas.empty())
            text = nullptr;
    }

    VXRec const* text = nullptr;
    int start = 0, end = 0;
    std::vector<LiveRef<cellRecord>> formulas;
};

void queueQuestion(Kernel& kernel, TaskRef asking, std::size_t index, LiveRef<cellRecord> const& formula)
{
    auto question = std::make_unique<KernelTask>();
    question->isUsersAct = false;
    question->content = [formula](Kernel&, SYLink* link) {
        SYPutFunction(link, "EvaluatePacket", 1);
        SYPutFunction(link, "BoxForm`ConvertForm", 4);
        if (formula) {
            CellSendToKernel(*formula, link);
        } else {
            SYPutString(link, "");
            SYPutSymbol(link, "StandardForm");
        }
        SYPutSymbol(link, "InputForm");
        SYPutString(link, "Input");
    };
    question->receiveValue = [asking, index](ExprRef const& written) {
        if (asking && written && written->isString())
            asking->formulas[index] = std::u16string(NString(written->text()).view());
    };
    QueueTask(kernel, std::move(question), true);
}

// Nothing for a formula that the kernel could not write: it is sent in the language of this program.
std::u16string composed(SentText const& sent, std::vector<std::optional<std::u16string>> const& written)
{
    const std::u16string_view all = sent.text->text();
    const auto beside = [&](int place, int step) {
        while (place >= sent.start && place < sent.end && all[std::size_t(place)] == u' ')
            place += step;
        return place >= sent.start && place < sent.end ? all[std::size_t(place)] : u'\0';
    };
    std::u16string text;
    std::size_t index = 0;
    FormatRuns const& runs = sent.text->runs();
    for (int i = runs.indexAt(sent.start); i < runs.count() && runs[i].start < sent.end; ++i) {
        FormatRec const& run = runs[i];
        const bool isFormula = formulaIn(run) && index < written.size();
        if (isFormula && written[index])
            text += KeptTogether(*written[index], beside(run.start - 1, -1), beside(run.start + 1, 1));
        else if (run.object)
            text += TextOfObject({*sent.text, run}, TextUse::Input);
        else
            text += sent.text->text(std::max(run.start, sent.start), std::min(runs.endOf(i), sent.end));
        index += int(isFormula);
    }
    return text;
}

}

bool AskForFormulas(Kernel& kernel, KernelTask& task)
{
    const bool isBoxes = std::holds_alternative<BoxSlot>(task.content);
    if (!task.place.cell || !task.needsSettings || isBoxes || !kernel.knowsBoxes ||
        !kernel.config.usesPackets)
        return false;
    const CellScope scope(*task.place.cell);
    const SentText sent(task, scope.native());
    if (!sent.text)
        return false;
    if (task.formulas.empty()) {
        task.formulas.resize(sent.formulas.size());
        for (std::size_t i = sent.formulas.size(); i-- > 0;)
            queueQuestion(kernel, task, i, sent.formulas[i]);
        return true;
    }
    task.text = composed(sent, task.formulas);
    if (std::holds_alternative<std::string>(task.content))
        task.content = EncodeLinkText(*task.text);
    return false;
}
