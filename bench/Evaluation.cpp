// bench on evaluation
// From Shift-Return to the answer on the screen, and long queues.
#include "Bench.h"

#include "Notebook/View/NotebookWindow.h"
#include "Platform/EventLoop.h"
#include "Support/Evaluating.h"

namespace {

std::string inputs(int count)
{
    std::string cells;
    for (int i = 0; i < count; ++i)
        cells += (i ? ", " : "") + std::string("Cell[BoxData[\"2+2\"], \"Input\"]");
    return cells;
}

double secondsToEvaluate(int count)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(inputs(count));
    NotebookWindow window(*notebook);
    window.setVisible(true);
    ProcessPendingRedraws();
    return bench::bestOf(count == 1 ? 20 : 2, [&] {
        test::evaluateAll(*notebook);
        window.view().update();
        ProcessPendingRedraws();
    });
}

double secondsToPrint(int count)
{
    const LiveOwner<Notebook> notebook =
        test::makeNotebook("Cell[BoxData[\"Do[Message[x::y],{" + std::to_string(count) + "}]\"], \"Input\"]");
    return bench::bestOf(1, [&] { test::evaluateAll(*notebook); });
}

double secondsToReadRows(int count)
{
    const std::string rows = std::to_string(count);
    const LiveOwner<Notebook> notebook =
        test::makeNotebook("Cell[BoxData[\"d=Table[{i,1},{i," + rows + "}];Total[Table[d[[i,2]],{i," + rows +
                           "}]]\"], \"Input\"]");
    return bench::bestOf(1, [&] { test::evaluateAll(*notebook); });
}

double secondsToTakeBack(int count)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(inputs(count));
    EvaluateSelectedCells(*notebook, {.wholeNotebook = true});
    SelectAllCells(*notebook);
    return bench::bestOf(1, [&] { RemoveSelectedCellsFromQueues(*notebook); });
}

}

int main()
{
    test::connectKernels();
    test::makeEvaluated(inputs(1));
    bench::limit("2+2 evaluated and shown", secondsToEvaluate(1) * 1e3, 10, "ms");
    bench::limit("a cell of 1,000 queued ones", secondsToEvaluate(1000), 1, "ms");
    bench::limit("32,000 outputs of a cell", secondsToPrint(32'000), 2, "s");
    bench::limit("20,000 rows of a table, read one by one", secondsToReadRows(20'000), 1, "s");
    bench::limit("16,000 cells taken out of the queue", secondsToTakeBack(16'000) * 1e3, 100, "ms");
}
