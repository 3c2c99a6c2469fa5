#include "Kernels/Queue/OldOutput.h"

#include "Boxes/BoxDataBox.h"
#include "Cells/CellContent.h"
#include "Foundation/Everlasting.h"
#include "Kernels/KernelTask.h"
#include "Kernels/Output/OutputCells.h"
#include "Notebook/CellGroups.h"
#include "Notebook/CellListEdit.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>

namespace {

// The last cell of what the cell heads, if all of it can go; null when something else is in there.
cellRecord* lastToGo(cellRecord& cell)
{
    cellRecord& last = LastCellOfGroup(cell);
    for (cellRecord* member = &cell; member != last.node.next; member = member->node.next)
        if (!IsOverwritableOutputCell(*member))
            return nullptr;
    return &last;
}

struct KeptSettings
{
    LiveRef<cellRecord> input;
    std::unique_ptr<ReplacedStyles> settings;
};

std::vector<KeptSettings>& keptSettings()
{
    static Everlasting<std::vector<KeptSettings>> all;
    return *all;
}

void takeKeptSettings(KernelTask& task, cellRecord const& input)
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

bool IsGeneratedCell(cellRecord& cell)
{
    return cell.isOn(CellStyleCommand::GeneratedCell);
}

cellRecord* InputOfResult(cellRecord& cell)
{
    if (cell.isOn(CellStyleCommand::Evaluatable) || !IsGeneratedCell(cell))
        return nullptr;
    cellRecord* before = cell.node.previous;
    while (before && IsGeneratedCell(*before))
        before = before->node.previous;
    return before && before->isOn(CellStyleCommand::Evaluatable) ? before : nullptr;
}

cellRecord* FirstNonGeneratedCellAfter(cellRecord& cell)
{
    cellRecord* next = cell.node.next;
    while (next && IsGeneratedCell(*next))
        next = next->node.next;
    return next;
}

bool IsOverwritableOutputCell(cellRecord& cell)
{
    return cell.isOn(CellStyleCommand::Deletable) && !cell.isOn(CellStyleCommand::Evaluatable) &&
           cell.isOn(CellStyleCommand::CellAutoOverwrite) &&
           cell.notebook().isOn(CellStyleCommand::OutputAutoOverwrite);
}

void LeaveGoingOutput(cellRecord& going, cellRecord& above)
{
    Notebook& notebook = going.notebook();
    cellRecord* const place = notebook.selection.theCell;
    if (place && &OutermostCell(*place) == &going && notebook.selection.type != NoteSelection::Range)
        NoteSelectGap(notebook, above, NoteSelection::BelowCell);
}

void DeleteOldOutputCells(KernelTask& task)
{
    cellRecord* const input = InputOfTask(task);
    if (!input)
        return;
    CellListEdit edit(input->notebook(), EditsOfTask(task));
    cellRecord* next = input->node.next;
    while (cellRecord* const last = next ? lastToGo(*next) : nullptr) {
        for (bool isOver = false; !isOver;) {
            cellRecord& going = *next;
            isOver = &going == last;
            next = going.node.next;
            LeaveGoingOutput(going, *input);
            RememberOutputStyle(task, going);
            edit.remove(going);
        }
    }
    takeKeptSettings(task, *input);
}

void RememberOutputStyle(KernelTask& task, cellRecord& output)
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
    cellRecord* const input = task.replacedStyles ? InputOfTask(task) : nullptr;
    if (!input)
        return;
    for (cellRecord* cell = input->node.next; cell && IsGeneratedCell(*cell); cell = cell->node.next)
        task.replacedStyles->forget(cell->styleName);
    std::erase_if(keptSettings(), [](KeptSettings const& kept) { return !kept.input; });
    if (!task.replacedStyles->isEmpty())
        keptSettings().push_back({*input, std::move(task.replacedStyles)});
}
