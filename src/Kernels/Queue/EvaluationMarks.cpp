#include "Kernels/Queue/EvaluationMarks.h"

#include "Foundation/Everlasting.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Notebook.h"

#include <unordered_map>

namespace {

// How many marks each notebook has, by its number.
using MarkCounts = std::unordered_map<int, int>;

MarkCounts& markCounts()
{
    static Everlasting<MarkCounts> only;
    return *only;
}

void change(Cell& inner, CellEvaluationMark::Kind kind, int difference)
{
    Cell& cell = OutermostCell(inner);
    std::uint16_t& count =
        kind == CellEvaluationMark::Queued ? cell.queuedEvaluations : cell.runningEvaluations;
    const bool wasMarked = count > 0;
    count = std::uint16_t(count + difference);
    if (wasMarked != (count > 0) && !cell.isHidden)
        cell.notebook().invalidate(cell, {0, 0, cell.notebook().cellAreaWidth(), cell.measures.height});
}

void showInTitle(int notebookNumber)
{
    Notebook* const notebook = NotebookFromNumber(notebookNumber);
    if (notebook && notebook->display)
        notebook->display->modifiedChanged();
}

}

CellEvaluationMark::CellEvaluationMark(Cell& cell, Kind kind) : cell(OutermostCell(cell)), kind(kind)
{
    change(cell, kind, 1);
}

CellEvaluationMark::~CellEvaluationMark()
{
    if (cell)
        change(*cell, kind, -1);
}

NotebookEvaluationMark::NotebookEvaluationMark(Notebook& notebook) : notebook(notebook.number)
{
    if (++markCounts()[notebook.number] == 1)
        showInTitle(notebook.number);
}

NotebookEvaluationMark::~NotebookEvaluationMark()
{
    MarkCounts& counts = markCounts();
    auto const found = counts.find(notebook);
    if (--found->second > 0)
        return;
    counts.erase(found);
    showInTitle(notebook);
}

bool HasEvaluation(Notebook const& notebook)
{
    return markCounts().contains(notebook.number);
}
