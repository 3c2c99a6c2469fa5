#include "Kernels/Queue/OldOutput.h"

#include "Boxes/BoxDataBox.h"
#include "Cells/CellContent.h"
#include "Foundation/Everlasting.h"
#include "Kernels/KernelTask.h"
#include "Kernels/Output/OutputCells.h"
#include "Notebook/CellGroups.h"
#include "Notebook/CellListEdit.h"
#include "Notebook/EditingCommands.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>

namespace {

// The last cell of what the cell heads, if all of it can go; null when something else is in there.
Cell* lastToGo(Cell& cell)
{
    Cell& last = LastCellOfGroup(cell);
    for (Cell* member = &cell; member != last.node().next; member = member->node().next)
        if (!IsOverwritableOutputCell(*member))
            return nullptr;
    return &last;
}

struct KeptSettings
{
    LiveRef<Cell> input;
    std::unique_ptr<ReplacedStyles> settings;
};

std::vector<KeptSettings>& keptSettings()
{
    static Everlasting<std::vector<KeptSettings>> all;
    return *all;
}

void takeKeptSettings(KernelTask& task, Cell const& input)
{
    auto const kept =
        std::ranges::find(keptSettings(), &input, [](auto const& one) { return one.input.get(); });
    if (kept == keptSettings().end())
        return;
    if (task.replacedStyles)
        task.replacedStyles->addFrom(*kept->settings);
    else
        task.replacedStyles = std::move(kept->settings);
    keptSettings().erase(kept);
}

}

bool IsGeneratedCell(Cell& cell)
{
    return cell.isOn(StyleOption::GeneratedCell);
}

Cell* InputOfResult(Cell& cell)
{
    if (cell.isOn(StyleOption::Evaluatable) || !IsGeneratedCell(cell))
        return nullptr;
    Cell* before = cell.node().previous;
    while (before && IsGeneratedCell(*before))
        before = before->node().previous;
    return before && before->isOn(StyleOption::Evaluatable) ? before : nullptr;
}

Cell* FirstNonGeneratedCellAfter(Cell& cell)
{
    Cell* next = cell.node().next;
    while (next && IsGeneratedCell(*next))
        next = next->node().next;
    return next;
}

bool IsOverwritableOutputCell(Cell& cell)
{
    return cell.isOn(StyleOption::Deletable) && !cell.isOn(StyleOption::Evaluatable) &&
           cell.isOn(StyleOption::CellAutoOverwrite) &&
           cell.notebook().isOn(StyleOption::OutputAutoOverwrite);
}

void MoveSelectionFromOldOutput(Cell& going, Cell& above)
{
    Notebook& notebook = going.notebook();
    Cell* const place = notebook.selection.anchorCell;
    if (place && &OutermostCell(*place) == &going && notebook.selection.type != NotebookSelection::Range)
        LeadCaretBelow(notebook, above);
}

void DeleteOldOutputCells(KernelTask& task)
{
    Cell* const input = InputOfTask(task);
    if (!input)
        return;
    CellListEdit edit(input->notebook(), EditsOfTask(task));
    Cell* next = input->node().next;
    while (Cell* const last = next ? lastToGo(*next) : nullptr) {
        for (bool isOver = false; !isOver;) {
            Cell& going = *next;
            isOver = &going == last;
            next = going.node().next;
            MoveSelectionFromOldOutput(going, *input);
            RememberOutputStyle(task, going);
            edit.remove(going);
        }
    }
    takeKeptSettings(task, *input);
}

void RememberOutputStyle(KernelTask& task, Cell& output)
{
    if (!task.replacedStyles)
        task.replacedStyles = std::make_unique<ReplacedStyles>();
    ReplacedStyles::OfOutput& known = (*task.replacedStyles)[output.styleName];
    if (!known.own)
        known.own = output.ownStyle();
    known.tags.insert(known.tags.end(), output.tags.begin(), output.tags.end());
    if (BoxDataBox* const boxes = output.content ? output.content->boxTree() : nullptr)
        known.graphics.gather(*boxes);
}

void KeepSettingsOfMissingOutput(KernelTask& task)
{
    Cell* const input = task.replacedStyles ? InputOfTask(task) : nullptr;
    if (!input)
        return;
    for (Cell* cell = input->node().next; cell && IsGeneratedCell(*cell); cell = cell->node().next)
        task.replacedStyles->forget(cell->styleName);
    std::erase_if(keptSettings(), [](KeptSettings const& kept) { return !kept.input; });
    if (!task.replacedStyles->isEmpty())
        keptSettings().push_back({*input, std::move(task.replacedStyles)});
}
