// A task becomes the packet that the kernel evaluates.
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/ConvertCell.h"
#include "Cells/EvaluationInput.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/String.h"
#include "Foundation/TextResourceNames.h"
#include "Kernels/Debugger/Debugger.h"
#include "Kernels/Dynamic/KernelValues.h"
#include "Kernels/Dynamic/Trust.h"
#include "Kernels/KernelErrors.h"
#include "Kernels/KernelService.h"
#include "Kernels/Output/OtherKernelsResults.h"
#include "Kernels/Output/OutputLabels.h"
#include "Kernels/Queue/CellContexts.h"
#include "Kernels/Queue/EvaluationQueue.h"
#include "Kernels/Queue/FormulasForKernel.h"
#include "Kernels/SyntaxErrors.h"
#include "Kernels/Traffic.h"
#include "Options/GlobalStyles.h"
#include "Options/KnownKernels.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <string_view>

namespace {

bool isSymbol(ExprObject const* expression, std::string_view name)
{
    return expression && expression->isSymbol() && name == expression->text();
}

void putFunction(SYLink* link, ExprObject const* head, int argumentCount)
{
    SYPutType(link, SYTypeFunction);
    SYPutArgCount(link, argumentCount);
    head->putToLink(link);
}

void putText(SYLink* link, std::u16string_view text)
{
    SYPutUnicodeString(link, text.empty() ? u" " : text.data(), text.empty() ? 1 : int(text.size()));
}

// Some programs want the line ends of this system alone.
void putText(Kernel const& kernel, SYLink* link, std::u16string text)
{
    if (kernel.config.translatesReturns)
        std::ranges::replace(text, u'\r', u'\n');
    putText(link, text);
}

// Nothing for boxes, which are sent as they are.
std::optional<std::u16string> textOf(CellScope const& scope)
{
    CellContent const* const content = scope.native();
    if (content && content->boxTree())
        return std::nullopt;
    return content ? content->asText(TextUse::Input) : std::u16string();
}

// Of a formula for a kernel whose notebooks have text as input, as after it has become the default one: its
// characters, if it holds nothing else.
std::optional<std::u16string> charactersOf(Cell& cell, Kernel const& kernel)
{
    if (!NotebookOptionsOfKernel(kernel.name) ||
        CellType(GetStyleDefaultFormatType(cell.style(), false).kind) != CellType::Text)
        return std::nullopt;
    const std::unique_ptr<CellContent> text = ContentInForm(cell, CellType::Text);
    return text && text->inlineCells().empty() ? std::optional(text->asText(TextUse::Input)) : std::nullopt;
}

// Boxes are read by the kernel, or by the function that the cell's style names; plain text is read as input.
void putCell(Kernel const& kernel, SYLink* link, KernelTask const& task)
{
    Cell& cell = *task.place.cell;
    static const ExprRef makeExpression = MakeSymbolExpr("MakeExpression");
    ExprObject const* const function = GetCellStyleExpr(cell.style(), StyleOption::CellEvaluationFunction);
    const bool hasFunction =
        function && !isSymbol(function, "Identity") && MayRunAt({cell.notebook(), &cell}, function);
    const CellScope scope(cell);
    std::optional<std::u16string> text = task.text ? task.text : textOf(scope);
    if (!text && !hasFunction)
        text = charactersOf(cell, kernel);
    if (text && !hasFunction) {
        SYPutFunction(link, "EnterTextPacket", 1);
        return putText(kernel, link, *text);
    }
    if (!text && !hasFunction && !kernel.knowsBoxes) {
        ReportSeriousError(TextResource::oldKernelNoBoxes);
        SYPutFunction(link, "EnterTextPacket", 1);
        SYPutString(link, "$Failed");
        return;
    }
    SYPutFunction(link, "EnterExpressionPacket", 1);
    putFunction(link, hasFunction ? function : makeExpression.get(), 2);
    if (text) {
        putText(link, *text);
        SYPutSymbol(link, scope.shown().formatName());
    } else {
        SendCellToKernel(cell, link, NumberDebuggedBoxes(cell));
    }
}

struct ContentWriter
{
    Kernel& kernel;
    SYLink* link;
    bool isInput; // a numbered one of the session

    // Plain programs get what is sent as it is.
    void open(char const* reader, int argumentCount) const
    {
        if (!isInput && !kernel.config.usesPackets)
            return;
        SYPutFunction(link, isInput ? "EnterExpressionPacket" : "EvaluatePacket", 1);
        if (reader)
            SYPutFunction(link, reader, argumentCount);
    }

    void operator()(std::monostate) const {}
    void operator()(std::string const& text) const
    {
        if (isInput)
            SYPutFunction(link, "EnterTextPacket", 1);
        else
            open("ToExpression", 1);
        putText(kernel, link, std::u16string(String(text).view()));
    }
    void operator()(BoxSlot const& boxes) const
    {
        open("MakeExpression", 2);
        SendBoxesToKernel(boxes.get(), link);
    }
    void operator()(ExprRef const& expression) const
    {
        open(nullptr, 0);
        WithEarlierValues(expression, *kernel.currentTask())->putToLink(link);
    }
    void operator()(std::function<void(Kernel&, SYLink*)> const& write) const { write(kernel, link); }
};

// The cell or the selection in it, and the form that it has.
void putConverted(SYLink* link, KernelTask const& task)
{
    if (auto const* const boxes = std::get_if<BoxSlot>(&task.content))
        return SendBoxesToKernel(boxes->get(), link);
    const CellScope scope(*task.place.cell);
    auto const* const selected = std::get_if<std::string>(&task.content);
    const std::optional<std::u16string> text = task.text ? task.text : textOf(scope);
    if (!selected && !text)
        return SendCellToKernel(*task.place.cell, link);
    if (selected)
        SYPutString(link, selected->c_str());
    else
        putText(link, *text);
    SYPutSymbol(link, "InputForm");
}

// Output as text keeps the input that it stands for.
void putWantedForm(SYLink* link, std::string const& form)
{
    if (form != "OutputForm") {
        SYPutSymbol(link, form == "TextForm" ? "InputForm" : form.c_str());
        return;
    }
    SYPutFunction(link, "List", 2);
    SYPutSymbol(link, "OutputForm");
    SYPutSymbol(link, "InputForm");
}

void putConversion(Kernel const& kernel, SYLink* link, KernelTask const& task, std::string const& form)
{
    if (!kernel.knowsBoxes)
        ReportSeriousError(TextResource::oldKernelNoConversion);
    const bool showsStrings = task.place.cell->isOn(StyleOption::ShowStringCharacters);
    SYPutFunction(link, "EvaluatePacket", 1);
    SYPutFunction(link, "BoxForm`ConvertForm", 4);
    putConverted(link, task);
    putWantedForm(link, form);
    SYPutString(link, showsStrings ? "Input" : "Output");
}

bool hasNothingToSend(KernelTask const& task)
{
    return !task.place.listedCell() && std::holds_alternative<std::monostate>(task.content);
}

void write(Kernel& kernel, KernelTask& task, SYLink* link)
{
    const CellContextScope context(link, task.place);
    if (auto const* const conversion = std::get_if<KernelTask::Conversion>(&task.kind))
        putConversion(kernel, link, task, conversion->form);
    else if (std::holds_alternative<std::monostate>(task.content))
        putCell(kernel, link, task);
    else
        std::visit(ContentWriter{kernel, link, task.isEvaluation()}, task.content);
}

// Who looks at the traffic sees the packet as it goes out.
void put(Kernel& kernel, KernelTask& task)
{
    SYLink* const link = kernel.links.main.get();
    const SYLinkHandle copy(IsTrafficPrinted() ? SYLoopbackOpen(ExprLinkEnvironment()) : nullptr);
    write(kernel, task, copy ? copy.get() : link);
    if (copy) {
        SYEndPacket(copy.get());
        if (const ExprRef packet = ReadExprFromLink(copy.get())) {
            PrintTrafficOnLink("Sending a packet", kernel, link, packet.get());
            packet->putToLink(link);
        }
    }
    SYEndPacket(link);
    SYFlush(link);
}

}

void StartTask(KernelRef kernel, TaskRef task)
{
    if (task->needsSettings && !std::exchange(task->hasSettings, true)) {
        QueueChangedSettings(*kernel, *task);
        if (kernel->currentTask() != task.get())
            return;
    }
    if (AskForFormulas(*kernel, *task))
        return;
    task->isStarted = true;
    task->startTime = std::chrono::steady_clock::now();
    kernel->interrupt.clear();
    if (hasNothingToSend(*task)) {
        // The first prompt of a new kernel comes by itself; every other task has lost its cell.
        if (!task->is<KernelTask::FirstPrompt>())
            CompleteTask(kernel, task);
        return;
    }
    if (task->is<KernelTask::WholeCell>()) {
        LabelInputCell(*kernel, *task);
        MarkSyntaxErrors(*task);
    }
    put(*kernel, *task);
    if (task->is<KernelTask::WholeCell>())
        RemarkOnOtherKernelsResult(*kernel, *task);
    task->content = {};
    // What could not be written whole is not answered.
    const bool isWritten = SYError(kernel->links.main.get()) == SYErrorNone;
    if (CheckKernelLink(kernel) && !isWritten)
        CompleteTask(kernel, task);
}
