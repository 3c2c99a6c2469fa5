#include "Kernels/Queue/EvaluationQueue.h"
#include "Kernels/KernelErrors.h"

#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/EvaluationInput.h"
#include "Foundation/ProgramState.h"
#include "Foundation/TextResourceNames.h"
#include "Kernels/Dynamic/KernelValues.h"
#include "Kernels/Dynamic/Trust.h"
#include "Kernels/Queue/InitializationCells.h"
#include "Kernels/Queue/OldOutput.h"
#include "Notebook/CellGroups.h"
#include "Options/EvaluationContext.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Dialogs/DesktopAlert.h"
#include "Platform/EventLoop.h"
#include "Platform/MenuRefresh.h"
#include "Synaptor/LinkText.h"
#include "Text/TextCharacters.h"

#include <algorithm>
#include <functional>
#include <set>
#include <string_view>
#include <vector>

namespace {

using Cells = std::vector<LiveRef<Cell>>;

bool isWanted(Cell& cell, EvaluationRequest const& request)
{
    return IsInput(cell) && (!request.onlyInitialization || cell.isOn(StyleOption::InitializationCell));
}

Cells cellsOf(Notebook& notebook, EvaluationRequest const& request)
{
    Cells cells;
    if (request.wholeNotebook)
        cells.assign(notebook.cells.begin(), notebook.cells.end());
    else
        for (Cell* const cell : SelectedCells(notebook)) {
            // Who stands in a result wants to have it again.
            const bool isInside = notebook.selection.type == NotebookSelection::Content;
            Cell* const input = isInside ? InputOfResult(OutermostCell(*cell)) : nullptr;
            cells.emplace_back(input ? *input : OutermostCell(*cell));
        }
    return cells;
}

// Forms that are read in more than one way are better not evaluated unseen.
bool mayEvaluateForms(Cells const& cells, DesktopWindow* window)
{
    bool isTraditional = false, isUnusual = false;
    for (LiveRef<Cell> const& cell : cells) {
        if (!cell || cell->type != CellType::Typeset)
            continue;
        const CellScope scope(*cell);
        const std::string_view form = scope.shown().formatName();
        isTraditional |= form == "TraditionalForm";
        isUnusual |= form != "TraditionalForm" && form != "StandardForm" && form != "InputForm";
    }
    if (!isTraditional && !isUnusual)
        return true;
    const Warning warning{.option = StyleOption::MessageOptionsTraditionalFormEvaluationWarning,
                          .isSkipped = NoDialogMode,
                          .parent = window};
    const AlertButton answer = AskYesOrNo(warning,
                                          isTraditional ? TextResource::traditionalFormEvaluationText
                                                        : TextResource::unusualFormEvaluationText,
                                          TextResource::formEvaluationButtons);
    return answer != AlertButton::No;
}

// Where a subsession is asked for, the running task makes room for one.
KernelTask& levelFor(Kernel& kernel, bool inSubsession)
{
    KernelTask* const running = kernel.currentTask();
    const bool opensOne = inSubsession && running && running->isStarted && kernel.dialogDepth == 0;
    if (!opensOne)
        return kernel.level();
    running->closesWhenEmpty = true;
    kernel.interrupt.wantsSubsession = true;
    return *running;
}

KernelTask& queueIn(KernelTask& level, std::unique_ptr<KernelTask> task, bool isFirst)
{
    if (task->isUsersAct && task->place.notebook)
        task->notebookMark.emplace(*task->place.notebook);
    if (task->isUsersAct && task->place.cell)
        task->cellMark.emplace(*task->place.cell, CellEvaluationMark::Queued);
    RequestIdlePass();
    return AddTask(level, std::move(task), isFirst);
}

std::unique_ptr<KernelTask> taskFor(Cell& cell)
{
    auto task = std::make_unique<KernelTask>();
    task->kind = KernelTask::WholeCell{};
    task->place = {cell.notebook(), cell};
    task->needsSettings = true;
    return task;
}

void evaluate(Cells const& cells, EvaluationRequest const& request, LaterEdits const& edits)
{
    SendActs();
    KernelTask* last = nullptr;
    std::set<char const*> asked, missing; // the user hears of each once, and is asked once
    for (LiveRef<Cell> const& cell : cells) {
        char const* const evaluator = cell ? EvaluatorAt({cell->notebook(), *cell}) : nullptr;
        if (!evaluator || missing.contains(evaluator))
            continue;
        Kernel* const kernel = FindKernel(evaluator, Launch::IfNeeded, {cell->notebook(), *cell});
        if (!kernel)
            missing.insert(evaluator);
        if (!kernel && std::string_view(evaluator) == "None")
            ReportError(TextResource::noKernelChosen);
        if (!kernel || !cell)
            continue;
        asked.insert(evaluator);
        std::unique_ptr<KernelTask> task = taskFor(*cell);
        task->edits = edits;
        task->replacesOldOutput = true;
        last = &queueIn(levelFor(*kernel, request.inSubsession), std::move(task), false);
    }
    if (last)
        last->updatesContexts = true;
    for (char const* const evaluator : asked)
        if (Kernel* const kernel = FindKernel(evaluator, Launch::Never))
            ReportChangedProgram(*kernel);
}

// False, after a message, for blanks, of which a kernel would make a word.
bool takeSelection(KernelTask& task, Cell& cell)
{
    LeaveLineEnds(cell.notebook().selection);
    const std::u16string text =
        CellScope(cell).shown().asText(TextUse::Input, cell.notebook().selection.content.get());
    if (std::ranges::all_of(text, IsBlankCharacter)) {
        ReportError(TextResource::nothingToEvaluate);
        return false;
    }
    task.selectedPart()->selection = RememberSelection(cell.notebook());
    if (BoxSlot boxes = CodeOfFormula(cell, CellEvaluationInput(cell)))
        task.content = std::move(boxes);
    else
        task.content = EncodeLinkText(text);
    return true;
}

// The answer comes in the place of what is selected.
void evaluateInPlace(Notebook& notebook, SelectionAfterInsert placement)
{
    NotebookSelection& selection = notebook.selection;
    if (selection.type != NotebookSelection::Content || selection.content->range().isCaret())
        return;
    const LiveRef<Cell> cell(*selection.anchorCell);
    // An option or a style sheet brings docked cells, and nobody has been asked about what they hide.
    if (OutermostCell(*cell).isDocked)
        return ReportError(TextResource::cellNotEvaluatable);
    std::unique_ptr<KernelTask> task = taskFor(*cell);
    task->kind = KernelTask::SelectedPart{
        .placement = placement,
        .keepsCopyOfCell = GetCellStyleBool(cell->style(), StyleOption::CellEvaluationDuplicate)};
    if (!takeSelection(*task, *cell))
        return;
    // In the place of anything else its value would change that of the formula around it.
    if (!SelectionHasOneValue(selection) || !SelectionIsPartOfFormula(selection))
        return ReportError(TextResource::valueChangesFormula);
    const auto waiting = std::make_shared<std::unique_ptr<KernelTask>>(std::move(task));
    PrepareInitialization(notebook, [cell, waiting] {
        if (!cell || !mayEvaluateForms({cell}, cell->notebook().window()) || !cell)
            return;
        if (Kernel* const kernel = KernelForPlace((*waiting)->place, Launch::IfNeeded))
            queueIn(kernel->level(), std::move(*waiting), false);
    });
}

}

void EvaluateSelectedCells(Notebook& notebook, EvaluationRequest const& request,
                           std::function<void()> const& next)
{
    const LiveRef<Notebook> asked(notebook);
    if (!IsTrusted(notebook))
        return WhenTrusted(notebook, cellsOf(notebook, request), [=, selected = RememberSelection(notebook)] {
            if (!asked)
                return;
            RestoreSelection(*asked, selected);
            EvaluateSelectedCells(*asked, request, next);
        });
    const bool isInside = notebook.selection.type == NotebookSelection::Content;
    if (request.inPlace && isInside)
        return evaluateInPlace(notebook, request.placement);

    Cells cells = cellsOf(notebook, request);
    if (cells.empty() && !request.wholeNotebook)
        return ReportError(TextResource::nothingToEvaluate);
    const LiveRef<Cell> last = cells.empty() ? LiveRef<Cell>() : cells.back();
    std::erase_if(cells, [&](LiveRef<Cell> const& cell) { return !isWanted(*cell, request); });
    if (cells.empty() && isInside && !request.wholeNotebook)
        return ReportError(TextResource::cellNotEvaluatable);
    const LaterEdits edits(notebook);
    // The work goes on below, whatever is still being asked. Who has selected nothing only looks on.
    if (request.movesSelection && last && notebook.selection.type != NotebookSelection::None)
        SelectGapBefore(notebook, FirstNonGeneratedCellAfter(*last));

    const std::function<void()> act = [=] {
        evaluate(cells, request, edits);
        next();
    };
    if (cells.empty())
        return act();
    const auto ask = [=] {
        if (!asked || !mayEvaluateForms(cells, asked->window()))
            return;
        // Who works in a cell wants to see what it gives, also when its old result was put away.
        if (LiveRef<Cell> const& cell = cells.front();
            cell && isInside && !request.wholeNotebook && CellGroupState(*cell) == GroupState::Closed)
            SetCellGroupOpen(*cell, true);
        act();
    };
    if (request.onlyInitialization)
        ask();
    else
        PrepareInitialization(notebook, ask);
}

// The first that waits there for that form of cells of the notebook.
static KernelTask::Conversion const* conversionLike(std::string_view form, Notebook const& notebook,
                                                    KernelTask const& level)
{
    auto const* const conversion = std::get_if<KernelTask::Conversion>(&level.kind);
    if (conversion && level.place.notebook.get() == &notebook && conversion->form == form)
        return conversion;
    for (auto const& task : level.queue)
        if (auto const* const found = conversionLike(form, notebook, *task))
            return found;
    return nullptr;
}

// Those that wait were asked for by the same command; 0 when none does.
static int commandThatAskedFor(std::string_view form, Notebook const& notebook)
{
    for (auto const& kernel : Kernels())
        if (auto const* const waiting = conversionLike(form, notebook, kernel->root))
            return waiting->command;
    return 0;
}

bool QueueConversion(Cell& cell, std::string_view form)
{
    const LiveRef<Cell> converted(cell);
    if (!IsTrusted(cell.notebook())) {
        WhenTrusted(cell.notebook(), {converted}, [converted, form = std::string(form)] {
            if (converted)
                QueueConversion(*converted, form);
        });
        return false;
    }
    std::unique_ptr<KernelTask> task = taskFor(cell);
    auto& conversion = task->kind.emplace<KernelTask::Conversion>();
    conversion.form = form == "RawInputForm" ? "TextForm" : form;
    Kernel* const kernel = KernelForPlace(task->place, Launch::IfNeeded);
    if (!kernel || !converted)
        return false;
    NotebookSelection const& selection = cell.notebook().selection;
    if (selection.type == NotebookSelection::Content && selection.anchorCell == &cell &&
        !selection.content->range().isCaret() && !takeSelection(*task, cell))
        return false;
    const int command = commandThatAskedFor(conversion.form, cell.notebook());
    conversion.command = command != 0 ? command : task->serial;
    QueueTask(*kernel, std::move(task));
    return true;
}

void RemoveSelectedCellsFromQueues(Notebook& notebook)
{
    for (LiveRef<Cell> const& cell : cellsOf(notebook, {}))
        RemoveFromQueues(*cell);
}

void RemoveFromQueues(Cell& cell, bool tellsWhatRuns)
{
    if (cell.queuedEvaluations == 0)
        return;
    std::vector<TaskRef> waiting;
    bool isRunning = false;
    for (KernelTask const* const task : TasksOfCell(cell)) {
        if (task->isStarted || task->isLevel)
            isRunning = true;
        else
            waiting.emplace_back(*task);
    }
    for (TaskRef const task : waiting)
        TakeTask(*task);
    if (isRunning && tellsWhatRuns)
        ReportError(TextResource::taskIsRunning);
    InvalidateMenus(MenuRefresh::Enabling);
}

KernelTask& QueueTask(Kernel& kernel, std::unique_ptr<KernelTask> task, bool isFirst)
{
    return queueIn(kernel.level(), std::move(task), isFirst);
}

KernelTask& QueueCommand(Kernel& kernel, ExprRef command, bool isFirst)
{
    auto task = std::make_unique<KernelTask>();
    task->content = std::move(command);
    task->isUsersAct = false;
    return QueueTask(kernel, std::move(task), isFirst);
}
