// What follows when a kernel has done its work.
#include "Cells/CellOperations.h"
#include "Cells/EditCell.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/System/MainLoop.h"
#include "Foundation/TextResourceNames.h"
#include "Kernels/Dynamic/Trust.h"
#include "Kernels/KernelService.h"
#include "Kernels/Output/InputDialog.h"
#include "Kernels/Output/OutputLabels.h"
#include "Kernels/Output/ResultCells.h"
#include "Kernels/Queue/EvaluationQueue.h"
#include "Kernels/Queue/OldOutput.h"
#include "Kernels/SyntaxErrors.h"
#include "Notebook/CellGroups.h"
#include "Notebook/NotebookWindows.h"
#include "Notebook/View/NotebookWindow.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Dialogs/DesktopAlert.h"
#include "Platform/EventUtilities.h"
#include "Platform/MenuRefresh.h"

namespace {

using Clock = std::chrono::steady_clock;
constexpr std::chrono::seconds ContextUpdateInterval(1);

bool asksFor(Notebook& notebook, CompletionAction action)
{
    return GetCellStyleKeywords<CompletionAction>(notebook.style(), StyleOption::EvaluationCompletionAction)
        .has(action);
}

void showStatus(KernelTask const& task, bool isLast)
{
    if (!task.place.notebook || !task.isEvaluation())
        return;
    Cell* const input = task.place.listedCell();
    String text;
    if (asksFor(*task.place.notebook, CompletionAction::ShowTiming)) {
        const MessageArgument seconds[] = {
            std::chrono::duration<double>(Clock::now() - task.startTime).count()};
        text = FormatAlertText(TextResource::evaluationTimeStatus, seconds);
    } else if (isLast && task.isUsersAct && input && FollowsFormerSession(*input))
        text = FormatAlertText(TextResource::formerSessionStatus, {});
    ShowStatusText(*task.place.notebook, text);
}

void queueEpilog(Kernel& kernel, KernelTask const& done)
{
    ExprObject const* const epilog = GetCellStyleExpr(done.place.cell->style(), StyleOption::CellEpilog);
    if (!epilog || (epilog->isSymbol() && std::string_view(epilog->text()) == "None") ||
        !MayRunAt(done.place, epilog))
        return;
    auto task = std::make_unique<KernelTask>();
    task->place = done.place;
    task->content = ExprRef(epilog);
    task->isUsersAct = false;
    QueueTask(kernel, std::move(task), true);
}

void updateSymbolContexts(Kernel& kernel, KernelTask const& done)
{
    if (!done.updatesContexts && Clock::now() - kernel.lastContextUpdate < ContextUpdateInterval)
        return;
    kernel.lastContextUpdate = Clock::now();
    static const ExprRef command = ParseStringToExpr("FrontEnd`Private`GetUpdatedSymbolContexts[]");
    QueueCommand(kernel, command);
}

// Unless the user works inside a cell by now.
void selectControls(KernelTask const& task)
{
    Cell* const input = task.place.listedCell();
    Cell* const first = input ? input->node().next : nullptr;
    if (!task.bringsControls || !first || !IsGeneratedCell(*first) || input->notebook().selection.content)
        return;
    Cell* const behind = FirstNonGeneratedCellAfter(*input);
    Cell& last = behind ? *behind->node().previous : *input->notebook().cells.last();
    if (CellGroupDepth(*first) == CellGroupDepth(last))
        SelectCellRange(input->notebook(), *first, last);
    else
        SelectGap(input->notebook(), *first, NotebookSelection::BelowCell);
    NormalizeSelection(input->notebook());
}

// Where the caret goes on below it, unless the user looks elsewhere by now. Of what is higher than the window
// its beginning shows.
void showResult(Cell& input, Cell& last)
{
    Notebook& notebook = input.notebook();
    NotebookWindow* const window = WindowOf(notebook);
    if (!window || !notebook.selection.isGap() || notebook.selection.anchorCell != &last ||
        !input.node().next || notebook.display->visibleRect(input).isEmpty())
        return;
    NotebookView& view = window->view();
    view.scrollToSelection();
    const std::int64_t top = notebook.cells.topOf(*input.node().next);
    if (top < view.scrollTop())
        view.scrollTo(top);
}

// When the kernel has time to say what is dynamic in there.
void showResultLater(KernelTask const& task)
{
    const LiveRef<Cell> input = task.place.listedCell(), last = task.output.lastCell;
    MainLoop* const loop = GetMainLoop();
    if (!loop || !input || !last || !task.isUsersAct)
        return;
    loop->call([input, last] {
        if (input && last && input->isLinked() && last->isLinked())
            showResult(*input, *last);
    });
}

bool isLastOfItsLevel(KernelTask const& task)
{
    return task.parent->queue.back().get() == &task;
}

void leaveEmptyLevel(Kernel& kernel)
{
    KernelTask& level = kernel.level();
    if (!level.closesWhenEmpty || !level.queue.empty())
        return;
    level.closesWhenEmpty = false;
    kernel.interrupt.wantsReturn = true;
}

void beepWhenDone(KernelTask const& task)
{
    Notebook* const notebook = task.place.notebook.get();
    if (notebook && task.isEvaluation() && asksFor(*notebook, CompletionAction::Beep) &&
        !IsErrorDialogActive())
        Beep();
}

}

void CompleteTask(KernelRef kernel, TaskRef done)
{
    if (kernel)
        FlushPendingOutput(*kernel);
    if (!kernel || !done)
        return;
    if (!done->output.postScript.empty())
        ShowHeldPicture(OriginOfRunningTask(*kernel));
    if (done->place.cell && done->replacesOldOutput)
        DeleteOldOutputCells(*done);
    CloseInterruptDialog(*kernel);
    CloseInputDialog(*kernel);
    kernel->interrupt.clear();
    if (!done->is<KernelTask::FirstPrompt>())
        kernel->isStartingUp = false;

    const bool isLast = isLastOfItsLevel(*done);
    const std::unique_ptr<KernelTask> task = TakeTask(*done);
    KeepSettingsOfMissingOutput(*task);
    if (task->isEvaluation()) {
        if (task->place.cell)
            queueEpilog(*kernel, *task);
        MarkSyntaxErrors(*task);
        if (&kernel->level() == &kernel->root)
            updateSymbolContexts(*kernel, *task);
    }
    if (!task->is<KernelTask::Background>() && &kernel->level() == &kernel->root)
        ResetDebugger(kernel);
    leaveEmptyLevel(*kernel);
    selectControls(*task);
    showResultLater(*task);
    showStatus(*task, isLast);
    ShowSyntaxError(*task);
    if (isLast)
        beepWhenDone(*task);
    if (task->isUsersAct)
        InvalidateMenus(MenuRefresh::Enabling);
}
