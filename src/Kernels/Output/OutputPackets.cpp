// What a running evaluation brings: names for cells, results, messages, text, pictures, questions.
#include "Kernels/Output/OutputPackets.h"
#include "Cells/CellScope.h"
#include "Cells/Pictures/PictureContent.h"

#include "Expressions/MakeExpr.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/String.h"
#include "Foundation/TextResourceNames.h"
#include "Kernels/Output/ConversionResults.h"
#include "Kernels/Output/InputDialog.h"
#include "Kernels/Output/OutputCells.h"
#include "Kernels/Output/OutputLabels.h"
#include "Kernels/Output/PrintedText.h"
#include "Kernels/Output/ResultCells.h"
#include "Kernels/Packets/ObjectReferences.h"
#include "Kernels/Packets/PacketCall.h"
#include "Kernels/Packets/Subsessions.h"
#include "Options/GlobalStyles.h"
#include "Options/PacketNumbers.h"
#include "Options/StyleOptionNumbers.h"
#include "Resources/TextResources.h"

#include <cmath>

namespace {

OutputKind takeKind(PacketCall const& call)
{
    KernelLink* const link = call.holder();
    return link ? std::exchange(link->nextOutput, OutputKind::Print) : OutputKind::Print;
}

// About the memory that a cell takes, and a number or name in a formula.
constexpr std::size_t CellSize = 1000, PartSize = 20;

std::size_t sizeOf(ExprObject const& expression)
{
    if (expression.isAtom())
        return PartSize + (expression.text() ? std::string_view(expression.text()).size() : 0);
    std::size_t size = PartSize;
    for (int i = 1; i <= expression.length(); ++i)
        size += sizeOf(*expression.part(i));
    return size;
}

// An evaluation that never stops writing would fill all memory, and go on for long once it was stopped. There
// is still room for its result.
bool isTooMuch(PacketCall& call, OutputKind kind, std::size_t size)
{
    TaskOutput& output = call.task ? call.task->output : call.kernel->output.unasked;
    const std::size_t limit = kind == OutputKind::Result ? 2 * TaskOutputLimit
                              : output.sizeWhenStopped
                                  ? std::min(TaskOutputLimit, *output.sizeWhenStopped + StoppedOutputLimit)
                                  : TaskOutputLimit;
    if (output.size <= limit) {
        output.size += size;
        return false;
    }
    if (kind == OutputKind::PrintTemporary)
        call.replyFailed();
    if (!std::exchange(output.isCut, true)) {
        FlushPendingOutput(*call.kernel);
        const TextResource reason =
            output.sizeWhenStopped ? TextResource::stoppedOutputLeftOut : TextResource::outputLeftOut;
        ShowText(call, String(GetTextResourceString(reason)).view(), OutputKind::Message);
    }
    return true;
}

void announce(PacketCall const& call, OutputKind kind)
{
    FlushPendingOutput(*call.kernel);
    if (KernelLink* const link = call.holder())
        link->nextOutput = kind;
}

// Names.

// Answered behind all that the kernel still says for the input.
void askForEnd(PacketCall const& call)
{
    SYPutFunction(call.link, "EvaluatePacket", 1);
    SYPutSymbol(call.link, "Null");
    SYEndPacket(call.link);
    SYFlush(call.link);
}

// A prompt ends the start and every input. One that comes before anything was said for an input may be left
// from before, or stand in front of the answer, which would be taken for that of the next input.
bool endsWithPrompt(PacketCall const& call, std::string const& lastPrompt)
{
    Kernel& kernel = *call.kernel;
    if (!call.task || !call.isMainLink() || !kernel.config.usesPackets || kernel.interrupt.wantsAbort)
        return true;
    KernelTask& task = *call.task;
    if (kernel.promptPlace == PromptPlace::None) {
        kernel.promptPlace = PromptPlace::Unknown;
        return true;
    }
    if (!task.isEvaluation())
        return false; // its end is a ReturnPacket
    if (task.packetsWithPrompt > 0) {
        ++task.packetsWithPrompt;
        return false;
    }
    const bool isAnswered = task.packetCount > 1;
    if (isAnswered && kernel.promptPlace == PromptPlace::Unknown)
        kernel.promptPlace = PromptPlace::BehindAnswers;
    const bool isNext =
        kernel.promptPlace == PromptPlace::BehindAnswers && kernel.output.inputName != lastPrompt;
    if (isAnswered || isNext || kernel.dialogDepth > 0)
        return true;
    task.packetsWithPrompt = task.packetCount;
    askForEnd(call);
    return false;
}

void endDoubtedAnswer(PacketCall& call)
{
    KernelTask const& task = *call.task;
    call.endsTask = true;
    if (task.packetCount == task.packetsWithPrompt + 1 ||
        std::exchange(call.kernel->promptPlace, PromptPlace::BeforeAnswers) == PromptPlace::BeforeAnswers)
        return;
    ReportErrorOfObject(TextResource::promptBeforeAnswer, String(call.kernel->name).toUTF8());
}

void inputName(PacketCall& call)
{
    const std::string name = call.text();
    FlushPendingOutput(*call.kernel);
    KernelOutput& output = call.kernel->output;
    const std::string lastPrompt = std::exchange(output.inputName, name);
    output.isInputNameUsed = false;
    if (std::exchange(output.opensSubsession, false) && call.task)
        OpenSubsession(*call.kernel, *call.task);
    else
        call.endsTask = endsWithPrompt(call, lastPrompt);
}

void reassignInputName(PacketCall& call)
{
    if (call.kernel->output.isInputNameUsed)
        return;
    const std::string name = call.text();
    FlushPendingOutput(*call.kernel);
    call.kernel->output.inputName = name;
}

void outputName(PacketCall& call)
{
    const std::string name = call.text();
    FlushPendingOutput(*call.kernel);
    call.kernel->output.outputName = name;
}

// Results.

void returnText(PacketCall& call)
{
    const std::string text = call.text();
    if (isTooMuch(call, OutputKind::Result, CellSize + text.size()))
        return;
    const std::optional<std::string> inputForm = std::exchange(call.kernel->output.inputForm, {});
    FlushPendingOutput(*call.kernel);
    call.kernel->output.text = text;
    call.kernel->output.inputForm = inputForm;
    if (inputForm)
        ShowHeldResult(call);
}

void returnInputForm(PacketCall& call)
{
    const std::string text = call.text();
    if (isTooMuch(call, OutputKind::Result, CellSize + text.size()))
        return;
    FlushPendingOutput(*call.kernel);
    call.kernel->output.inputForm = text;
}

void showExpression(PacketCall& call, OutputKind kind)
{
    const ExprRef expression = call.argument();
    if (isTooMuch(call, kind, CellSize + sizeOf(*expression)))
        return;
    FlushPendingOutput(*call.kernel);
    const bool namesForm = call.argumentsLeft() > 0 && expression->isCallOf("BoxData", 1);
    Cell* const cell = ShowExpression(
        call, namesForm ? MakeFunctionExpr("BoxData", expression->part(1), call.argument()) : expression,
        kind);
    if (kind == OutputKind::PrintTemporary)
        call.reply(ObjectReference(cell));
}

void returnExpression(PacketCall& call)
{
    takeKind(call);
    showExpression(call, OutputKind::Result);
}

void expression(PacketCall& call)
{
    showExpression(call, takeKind(call));
}

void returnValue(PacketCall& call)
{
    if (KernelLink* const link = call.holder(); link && link->lateAnswers > 0) {
        --link->lateAnswers;
        return;
    }
    if (call.task && call.task->packetsWithPrompt > 0)
        return endDoubtedAnswer(call);
    const ExprRef value = call.hasArgument() ? call.argument() : ExprRef();
    takeKind(call);
    KernelTask* const task = call.task.get();
    if (!task) {
        call.kernel->returnValue = value;
        return;
    }
    call.endsTask = !task->isEvaluation();
    if (task->is<KernelTask::Conversion>() && value)
        ConvertEvaluatedCell(*task, value.get());
    else if (task->receiveValue)
        std::exchange(task->receiveValue, {})(value);
    else
        call.kernel->returnValue = value;
}

// Text. What it is, the packet before it has said.

void text(PacketCall& call)
{
    const String characters{std::string_view(call.text())};
    const OutputKind kind = takeKind(call);
    if (isTooMuch(call, kind, characters.view().size() + (kind == OutputKind::Print ? 0 : CellSize)))
        return;
    if (kind == OutputKind::Print)
        return PrintText(call, characters.view());
    FlushPendingOutput(*call.kernel);
    Cell* const cell = ShowText(call, characters.view(), kind);
    if (kind == OutputKind::PrintTemporary)
        call.reply(ObjectReference(cell));
}

void message(PacketCall& call)
{
    const std::string name = call.text();
    const bool isSyntax = WithoutFrontEndContext(name) == "Syntax";
    if (isSyntax && call.task)
        call.task->hasSyntaxError = true;
    announce(call, isSyntax ? OutputKind::SyntaxMessage : OutputKind::Message);
}

void consoleMessage(PacketCall& call)
{
    announce(call, OutputKind::ConsoleMessage);
}

void printTemporary(PacketCall& call)
{
    announce(call, OutputKind::PrintTemporary);
}

void syntaxError(PacketCall& call)
{
    const int position = call.integer();
    FlushPendingOutput(*call.kernel);
    if (call.task)
        call.task->syntaxErrorPosition = position;
}

void flush(PacketCall& call)
{
    FlushPendingOutput(*call.kernel);
}

// The first output takes the place of what an earlier evaluation has left, or does not.
template <bool replaces>
void resetOutput(PacketCall& call)
{
    FlushPendingOutput(*call.kernel);
    if (call.task)
        call.task->replacesOldOutput = replaces;
}

// Of the evaluation's pictures, in points.
void setPictureSize(PacketCall& call)
{
    const double width = call.real(), height = call.real();
    constexpr double most = 1 << 20;
    if (!call.task || !call.task->place.notebook || !(std::abs(width) < most && std::abs(height) < most))
        return;
    char const* const styleName = GeneratedCellStyle(PlaceOfTask(call.task.get()), OutputKind::Picture);
    std::unique_ptr<ReplacedStyles>& styles = call.task->replacedStyles;
    if (!styles)
        styles = std::make_unique<ReplacedStyles>();
    CellStyle*& own = (*styles)[styleName].own;
    own = SetCellStylePoint(own ? own : CellStyleWithNothingSet(GetBaseCellStyle()), StyleOption::ImageSize,
                            {FixCoord(std::lround(width * FixCoordsPerPoint)),
                             FixCoord(std::lround(height * FixCoordsPerPoint))});
}

// Pictures as PostScript come in pieces.

void display(PacketCall& call)
{
    const std::string piece = call.text();
    if (call.task && !isTooMuch(call, OutputKind::Picture, piece.size()))
        call.task->output.postScript += piece;
}

void displayEnd(PacketCall& call)
{
    display(call);
    FlushPendingOutput(*call.kernel);
    if (call.task)
        ShowHeldPicture(call);
}

void flushImage(PacketCall& call)
{
    Cell* const input = call.place().cell.get();
    for (Cell* cell = input ? input->node().next : nullptr; cell && cell->isOn(StyleOption::GeneratedCell);
         cell = cell->node().next)
        if (auto* const picture = dynamic_cast<PictureContent*>(CellScope(*cell).native()))
            picture->showUnfinished();
}

// Questions.

// In points. The dialog's own size for what no window can have.
Point takeSize(PacketCall& call)
{
    constexpr double most = 5000;
    if (call.argumentsLeft() < 2)
        return {};
    const double width = call.real(), height = call.real();
    const bool isPossible = width > 0 && width <= most && height > 0 && height <= most;
    return isPossible ? Point{FixCoord(width * FixCoordsPerPoint), FixCoord(height * FixCoordsPerPoint)}
                      : Point();
}

template <InputKind kind>
void input(PacketCall& call)
{
    const String question{std::string_view(call.text())};
    const Point size = takeSize(call);
    FlushPendingOutput(*call.kernel);
    AskForInput(call, kind, std::u16string(question.view()), size);
}

// The kernel was interrupted, and asks how to go on.
void menu(PacketCall& call)
{
    const int kind = call.integer();
    FlushPendingOutput(*call.kernel);
    call.kernel->interrupt.isAtMenu = true;
    ShowInterruptDialog(InterruptKind(kind), *call.kernel);
}

constexpr PacketHandler Handlers[] = {
    {PacketCommand::MenuPacket, menu, 1},
    {PacketCommand::InputNamePacket, inputName, 1},
    {PacketCommand::ReassignInputNamePacket, reassignInputName, 1},
    {PacketCommand::OutputNamePacket, outputName, 1},
    {PacketCommand::ReturnTextPacket, returnText, 1},
    {PacketCommand::ReturnInputFormPacket, returnInputForm, 1},
    {PacketCommand::ReturnExpressionPacket, returnExpression, 1},
    {PacketCommand::ExpressionPacket, expression, 1},
    {PacketCommand::ReturnPacket, returnValue},
    {PacketCommand::TextPacket, text, 1},
    {PacketCommand::MessagePacket, message, 1},
    {PacketCommand::ConsoleMessagePacket, consoleMessage},
    {PacketCommand::PrintTemporaryPacket, printTemporary},
    {PacketCommand::SyntaxPacket, syntaxError, 1},
    {PacketCommand::SuspendPacket, flush},
    {PacketCommand::ResumePacket, flush},
    {PacketCommand::FlushPrintOutputPacket, flush},
    {PacketCommand::NotebookResetGeneratedCells, resetOutput<true>},
    {PacketCommand::DontNotebookResetGeneratedCells, resetOutput<false>},
    {PacketCommand::DisplaySetSizePacket, setPictureSize, 2},
    {PacketCommand::DisplayPacket, display, 1},
    {PacketCommand::DisplayEndPacket, displayEnd, 1},
    {PacketCommand::DisplayFlushImagePacket, flushImage},
    {PacketCommand::InputPacket, input<InputKind::Expression>, 1},
    {PacketCommand::InputStringPacket, input<InputKind::Text>, 1},
};

}

void InitOutputPackets()
{
    AddPacketHandlers(Handlers);
}
