#include "Kernels/Queue/FormulasForKernel.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxTree.h"
#include "Boxes/EmbeddedCell.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/EvaluationInput.h"
#include "Cells/Styled/TextFormulas.h"
#include "Cells/Styled/TextObjects.h"
#include "Foundation/String.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Kernels/Queue/EvaluationQueue.h"
#include "Synaptor/LinkText.h"
#include "Synaptor/Synaptor.h"
#include "Text/StyledText.h"

#include <algorithm>

namespace {

Cell* formulaIn(TextRun const& run)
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
        start = isPart ? task.selectedPart()->selection.range.start : 0;
        end = isPart ? std::min(task.selectedPart()->selection.range.end, text->length()) : text->length();
        for (TextRun const& run : text->runs().all())
            if (Cell* const formula = run.start >= start && run.start < end ? formulaIn(run) : nullptr)
                formulas.emplace_back(*formula);
        if (formulas.empty())
            text = nullptr;
    }

    StyledText const* text = nullptr;
    int start = 0, end = 0;
    std::vector<LiveRef<Cell>> formulas;
};

void queueQuestion(Kernel& kernel, TaskRef asking, std::size_t index, LiveRef<Cell> const& formula)
{
    auto question = std::make_unique<KernelTask>();
    question->isUsersAct = false;
    question->content = [formula](Kernel&, SYLink* link) {
        SYPutFunction(link, "EvaluatePacket", 1);
        SYPutFunction(link, "BoxForm`ConvertForm", 4);
        if (formula) {
            SendCellToKernel(*formula, link);
        } else {
            SYPutString(link, "");
            SYPutSymbol(link, "StandardForm");
        }
        SYPutSymbol(link, "InputForm");
        SYPutString(link, "Input");
    };
    question->receiveValue = [asking, index](ExprRef const& written) {
        if (asking && written && written->isString())
            asking->formulas[index] = std::u16string(String(written->text()).view());
    };
    QueueTask(kernel, std::move(question), true);
}

Box const* withoutWrappers(Cell& formula)
{
    const CellScope scope(formula);
    Box const* const root = scope.native()->boxTree();
    return StripWrapperBoxes(root);
}

bool isInWord(char16_t c)
{
    const bool isLetterAbroad = c > u'\x7F' && !IsNameDelimiter(c, 0, 0);
    return IsASCIILetter(c) || IsASCIIDigit(c) || c == u'_' || c == u'%' || isLetterAbroad;
}

// Whether that is an operand, and no bracket that the user sees, which could be one of a call.
bool beginsOperand(std::u16string_view written, Cell& formula)
{
    Box const* first = withoutWrappers(formula);
    while (first->is(BoxTypeNumber::RowBox) && first->childCount() > 0)
        first = StripWrapperBoxes(first->child(0));
    return !written.empty() && (isInWord(written[0]) || written[0] == u'(') && first->characters() != u"(";
}

// A number, a letter or something in brackets is multiplied with the formula behind it. Longer words can be
// functions, or any of the language.
bool endsWithFactor(std::u16string_view text)
{
    text = text.substr(0, text.find_last_not_of(u' ') + 1);
    std::size_t start = text.size();
    while (start > 0 && isInWord(text[start - 1]))
        --start;
    const std::u16string_view word = text.substr(start);
    return text.ends_with(u')') || word.size() == 1 ||
           (!word.empty() && (IsASCIIDigit(word.front()) || word.front() == u'%'));
}

// What stands in the formula as 15 %/2, and two numbers side by side, which are no product for anybody.
bool goesOnInFormula(std::u16string_view text, std::u16string_view written)
{
    written = written.substr(std::min(written.find_first_not_of(u'('), written.size()));
    const std::size_t end = text.find_last_not_of(u' ');
    const bool isBehindDigit = end != text.npos && IsASCIIDigit(text[end]);
    return written.starts_with(u"%/") || written.starts_with(u"%^") ||
           (isBehindDigit && !written.empty() && IsASCIIDigit(written[0]));
}

// What the user sees is evaluated: where a formula begins and ends among the text is not to be seen, so it
// gets no brackets, unless it is a single operand. Nothing for a formula that the kernel could not write: it
// is sent in the language of this program.
std::u16string composed(SentText const& sent, std::vector<std::optional<std::u16string>> const& written)
{
    const std::u16string_view all =
        sent.text->text().substr(std::size_t(sent.start), std::size_t(sent.end - sent.start));
    std::u16string text;
    std::size_t index = 0;
    FormatRuns const& runs = sent.text->runs();
    for (int i = runs.indexAt(sent.start); i < runs.count() && runs[i].start < sent.end; ++i) {
        TextRun const& run = runs[i];
        Cell* const formula = formulaIn(run);
        const bool isFormula = formula && index < written.size();
        const bool isWritten = isFormula && written[index];
        if (isWritten && endsWithFactor(text) && beginsOperand(*written[index], *formula) &&
            !goesOnInFormula(text, *written[index]))
            text += u'*';
        if (isWritten)
            text += FormulaInCode(*formula, *written[index], all, run.start - sent.start);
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
