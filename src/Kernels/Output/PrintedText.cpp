#include "Kernels/Output/PrintedText.h"

#include "Cells/EditCell.h"
#include "Foundation/Errors/MessageServices.h"
#include "Kernels/Kernel.h"
#include "Kernels/Output/MessagesWindow.h"
#include "Kernels/Output/OutputCells.h"
#include "Kernels/Output/OutputLabels.h"
#include "Kernels/Output/ResultCells.h"
#include "Kernels/Packets/PacketCall.h"
#include "Notebook/Notebook.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Values/OptionReports.h"

#include <algorithm>

namespace {

using Clock = std::chrono::steady_clock;
constexpr std::chrono::milliseconds PrintingInterval(333);

bool printsSeparateCells()
{
    return MessageActionsOf(GetGlobalCellStyle(), StyleOption::PrintAction) & MessageAction::SeparateCells;
}

// The line feed at the end waits for what follows, so that a cell ends with its last line.
std::u16string takeLines(std::u16string text, bool& owesLineFeed)
{
    if (text.empty())
        return text;
    if (std::exchange(owesLineFeed, false))
        text.insert(text.begin(), u'\n');
    if (text.back() == u'\n') {
        text.pop_back();
        owesLineFeed = true;
    }
    return text;
}

bool continues(Cell* cell, OutputPlace const& place, std::u16string_view text)
{
    if (!cell || !cell->isLinked() || &cell->notebook() != place.notebook.get() ||
        !AppendOutputText(*cell, text))
        return false;
    CellChanged(*cell);
    cell->notebook().changes().forget(cell->number); // it would take the text away, too
    if (place.isMessages())
        ShowNewMessages();
    return true;
}

void print(PacketOrigin const& origin, std::u16string text)
{
    const std::vector<OutputPlace> places = PlacesForOutput(origin, OutputKind::Print);
    if (places.empty() || text.empty())
        return;
    OutputPlace const& place = places.front();
    KernelTask* const task = origin.task.get();
    TaskOutput& output = task && !place.isMessages() ? task->output : origin.kernel->output.unasked;
    text = takeLines(std::move(text), output.owesLineFeed);
    if (text.empty())
        return;
    const bool isSeparate = printsSeparateCells();
    if (!isSeparate && continues(output.printCell.get(), place, text))
        return;
    // What began another cell needs no line feed in front.
    if (text.front() == u'\n')
        text.erase(0, 1);
    CellOwner cell = MakeOutputTextCell(place, text, GeneratedCellStyle(place, OutputKind::Print));
    cell->label = InputLabelOf(*origin.kernel, task);
    output.printCell = InsertOutputCell(place, std::move(cell), task);
}

void writePrinted(Kernel& kernel)
{
    kernel.output.nextPrinting = Clock::now() + PrintingInterval;
    print(OriginOfRunningTask(kernel), std::exchange(kernel.output.printed, {}));
}

// The rest of a long evaluation's text comes by the clock.
void writeLater(Kernel& kernel)
{
    if (kernel.output.printingTimer || !GetMainLoop())
        return;
    kernel.output.printingTimer = GetMainLoop()->makeTimer([running = KernelRef(kernel)] {
        if (!running)
            return;
        const KernelRef kernel = running; // this goes with the timer
        kernel->output.printingTimer.reset();
        writePrinted(*kernel);
    });
    kernel.output.printingTimer->start(std::chrono::duration<double>(PrintingInterval).count(), false);
}

}

TaskOutput::~TaskOutput()
{
    for (TemporaryCell const& temporary : temporaryCells)
        RemoveTemporaryCell(temporary.cell);
}

std::u16string NormalizedKernelText(std::u16string_view text)
{
    std::u16string normalized;
    normalized.reserve(text.size());
    char16_t before = 0;
    for (const char16_t character : text) {
        const bool isEndOfPair = character == u'\n' && before == u'\r';
        if (character != u'\0' && !isEndOfPair)
            normalized += character == u'\r' ? u'\n' : character;
        before = character;
    }
    return normalized;
}

std::u16string TrimmedKernelText(std::u16string_view text)
{
    std::u16string trimmed = NormalizedKernelText(text);
    while (!trimmed.empty() && trimmed.back() <= u' ')
        trimmed.pop_back();
    return trimmed;
}

void PrintText(PacketOrigin const& origin, std::u16string_view text)
{
    // Other links speak for others than the running task.
    if (!origin.isMainLink())
        return print(origin, NormalizedKernelText(text));
    Kernel& kernel = *origin.kernel;
    kernel.output.printed += NormalizedKernelText(text);
    if (printsSeparateCells() || Clock::now() >= kernel.output.nextPrinting)
        writePrinted(kernel);
    else
        writeLater(kernel);
}

void FlushPendingOutput(Kernel& kernel)
{
    const KernelRef running(kernel);
    ShowHeldResult(OriginOfRunningTask(kernel));
    if (running && !running->output.printed.empty())
        writePrinted(*running);
}
