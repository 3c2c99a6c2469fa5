#include "Kernels/Evaluation.h"

#include "Boxes/EvaluationServices.h"
#include "Foundation/Everlasting.h"
#include "Kernels/Output/OutputPackets.h"
#include "Kernels/Queue/EvaluationQueue.h"
#include "Notebook/Notebook.h"
#include "Platform/Commands.h"

namespace {

class KernelServices final : public EvaluationServices
{
    Kernel* kernelForCell(cellRecord const& cell) const override
    {
        return KernelForPlace({cell.notebook(), const_cast<cellRecord&>(cell)}, Launch::Never);
    }
};

bool evaluateSelection(CommandCall& call)
{
    Notebook* const notebook = call.notebook();
    if (!notebook)
        return false;
    EvaluateSelectedCells(*notebook, {});
    return true;
}

constexpr CommandHandler Handlers[] = {
    {NMenuCommand::EvaluateCells, NMenuCommand::EvaluateCells, evaluateSelection},
    {NMenuCommand::HandleShiftReturn, NMenuCommand::HandleShiftReturn, evaluateSelection},
};

}

void InitEvaluation()
{
    SetEvaluationServices(&Everlasting<KernelServices>());
    InitOutputPackets();
    AddCommandHandlers(Handlers);
}
