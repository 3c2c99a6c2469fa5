// bench on document
// What commands cost in a notebook of 10,000 cells, beside the time in which a screen shows its next picture.
#include "Bench.h"
#include "Cells/CellOperations.h"
#include "Files/ReadNotebook.h"
#include "Notebook/CellCommands.h"
#include "Notebook/CellCounters.h"
#include "Notebook/CellGroups.h"
#include "Notebook/CellListEdit.h"
#include "Notebook/Notebook.h"
#include "Support/Documents.h"

#include <string>

namespace {

constexpr int CellCount = 10000;

std::string manyCells()
{
    std::string text = "Notebook[{Cell[\"All\", \"Title\"]";
    for (int i = 1; i < CellCount; ++i)
        text += i % 50 == 1  ? ", Cell[\"A heading\", \"Section\"]"
                : i % 5 == 1 ? ", Cell[\"Some words about it.\", \"Text\"]"
                : i % 2 == 0 ? ", Cell[BoxData[\"x\"], \"Input\"]"
                             : ", Cell[BoxData[\"y\"], \"Output\"]";
    return text + "}]";
}

template <class Work>
void measure(char const* what, double mostMilliseconds, Work work)
{
    constexpr int rounds = 20;
    bench::limit(what, bench::bestOf(rounds, work) * 1000, mostMilliseconds, "ms");
}

void insertAndRemove(Notebook& notebook, int place, char const* style)
{
    Cell* made = nullptr;
    {
        CellListEdit edit(notebook);
        made = &edit.insert(NewCellInNotebook(notebook, style), notebook.cells.at(place));
    }
    CellListEdit(notebook).remove(*made);
}

}

int main()
{
    constexpr double frame = 8;
    test::loadDocuments();
    const LiveOwner<Notebook> owner = LiveOwner<Notebook>::make();
    Notebook& notebook = *owner;
    if (!ReadNotebookText(notebook, CountedRef<StoredText>::make(manyCells()), ContentOrigin::ofUser()) ||
        notebook.cells.size() != CellCount)
        return 1;
    Cell& title = *notebook.cells.first();

    bench::limit("a cell whose content is only stored", double(sizeof(Cell)), 600, "bytes");
    measure("10,000 cells: a text comes and goes in the middle", 0.05,
            [&] { insertAndRemove(notebook, CellCount / 2 + 2, "Text"); });
    measure("10,000 cells: a section comes and goes in the middle", 0.1,
            [&] { insertAndRemove(notebook, CellCount / 2 + 2, "Section"); });
    measure("10,000 cells: the group of all closes and opens", frame, [&] {
        SetGroupOpen(notebook, title, false);
        SetGroupOpen(notebook, title, true);
    });
    measure("10,000 cells: all are selected", frame / 4, [&] { SelectAllCells(notebook); });
    SelectNotebookStart(notebook);
    measure("10,000 cells: a counter behind the last, after a change", 0.05, [&] {
        notebook.cells.contributionChanged(*notebook.cells.at(CellCount / 2));
        bench::keep(CellCounterValue(*notebook.cells.last(), "Section"));
    });
    measure("10,000 cells: all are cleared and come back", 5 * frame, [&] {
        SelectAllCells(notebook);
        ClearSelectedCells(notebook, ClearedCells::Deleted);
        notebook.changes().undo();
    });
}
