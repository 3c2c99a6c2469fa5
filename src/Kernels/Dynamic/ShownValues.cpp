#include "Kernels/Dynamic/ShownValues.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxSearch.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/EditCell.h"
#include "Cells/Layout/CellLayout.h"
#include "Controls/DynamicBox.h"
#include "Foundation/NoLoopScope.h"
#include "Foundation/ProgramState.h"
#include "Foundation/Time1900.h"
#include "Kernels/Dynamic/AutoUpdates.h"
#include "Kernels/Dynamic/KernelValues.h"
#include "Kernels/Dynamic/NumberedObjects.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Notebook.h"

#include <unordered_set>
#include <vector>

namespace {

// Null for what is none, or has gone.
DynamicBox* dynamicBoxOf(int number)
{
    NumberedObject const* const object = FindNumberedObject(number);
    return object && object->cell() ? dynamic_cast<DynamicBox*>(object->box) : nullptr;
}

void bringUpToDate(LiveRef<Cell> const& cell)
{
    constexpr int mostPasses = 4; // values may depend on others
    for (int pass = 0; cell && pass < mostPasses; ++pass) {
        LayoutCell(*cell);
        if (!AnswerAllQuestionsOf(*cell))
            return;
    }
}

bool holdsDynamicBox(Cell& cell)
{
    if (!cell.content)
        return cell.unreadText().find("DynamicBox[") != std::string_view::npos;
    const CellScope scope(cell);
    BoxDataBox const* const boxes = scope.shown().boxTree();
    const auto isDynamic = [](Box const& box) { return box.is(BoxTypeNumber::DynamicBox); };
    return boxes && bool(FindOuterBox(*boxes, 0, boxes->characterCount, isDynamic));
}

// Each once, however many values it shows, and also those that nobody has seen since they came.
std::vector<LiveRef<Cell>> cellsWithValues(Notebook& notebook)
{
    std::unordered_set<Cell const*> known;
    std::vector<LiveRef<Cell>> cells;
    const auto add = [&](Cell& cell) {
        if (known.insert(&cell).second)
            cells.emplace_back(cell);
    };
    for (const int number : ObjectNumbersIn(notebook))
        if (dynamicBoxOf(number))
            add(OutermostCell(*FindNumberedObject(number)->cell()));
    for (Cell& cell : notebook.cells)
        if (!cell.stored && holdsDynamicBox(cell))
            add(cell);
    return cells;
}

}

void KeepShownValues(Notebook& notebook)
{
    if (NoLoopScope::isOpen())
        return;
    ProcessAutoUpdates();
    constexpr double moment = 1;
    const LiveRef<Notebook> open = notebook;
    const double start = GetSteadyTime1900();
    for (LiveRef<Cell> const& cell : cellsWithValues(notebook))
        if (cell && (NoDialogMode || GetSteadyTime1900() < start + moment))
            bringUpToDate(cell);
    for (const int number : open ? ObjectNumbersIn(notebook) : std::vector<int>())
        if (DynamicBox* const box = dynamicBoxOf(number); box && box->takeNews())
            CellChanged(*FindNumberedObject(number)->cell(), CellChange::Values);
}

void ShowAllValues(Notebook& notebook)
{
    std::vector<LiveRef<Cell>> cells;
    for (Cell& cell : notebook.cells)
        cells.emplace_back(cell);
    constexpr int rounds = 2; // controls give values in the first one
    for (int round = 0; round < rounds; ++round)
        for (LiveRef<Cell> const& cell : cells) {
            ProcessAutoUpdates();
            bringUpToDate(cell);
        }
}
