#include "Kernels/UnattendedEvaluation.h"

#include "Cells/CellOperations.h"
#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/String.h"
#include "Kernels/Dynamic/AutoUpdates.h"
#include "Kernels/Dynamic/KernelValues.h"
#include "Kernels/Dynamic/ShownValues.h"
#include "Kernels/Dynamic/Trust.h"
#include "Kernels/KernelService.h"
#include "Kernels/Output/MessagesWindow.h"
#include "Kernels/Output/OutputCells.h"
#include "Kernels/Queue/EvaluationQueue.h"
#include "Notebook/Notebook.h"
#include "Platform/Application.h"
#include "Platform/EventLoop.h"
#include "Platform/PendingTasks.h"

namespace {

LiveRef<Notebook> evaluated;

void endWhenDone()
{
    if (!evaluated || !HasEvaluation(*evaluated))
        Application::shared().quit();
}

constexpr IdleTask IdleTasks[] = {
    {ServiceKernels},
    {AnswerQuestions},
    {ProcessAutoUpdates},
    {[] {
        if (RunOnePendingTask())
            RequestIdlePass();
    }},
    {endWhenDone},
};

// The user may have them below the inputs or apart.
void printMessages(Notebook* notebook)
{
    if (!notebook)
        return;
    char const* const style = GeneratedCellStyle({*notebook, nullptr}, OutputKind::Message);
    for (Cell& cell : notebook->cells)
        if (cell.styleName == style)
            ReportConsoleError(String(cell.label + u' ' + TextOfCell(cell)), 0);
}

}

bool EvaluateUnattended(Notebook& notebook)
{
    evaluated = notebook;
    SetIdleTasks(IdleTasks);
    EvaluateSelectedCells(notebook, {.wholeNotebook = true});
    RequestIdlePass();
    Application::shared().run();
    SetIdleTasks({});
    if (evaluated)
        ShowAllValues(*evaluated);
    printMessages(evaluated.get());
    printMessages(FindMessagesNotebook());
    return evaluated && IsTrusted(*evaluated);
}
