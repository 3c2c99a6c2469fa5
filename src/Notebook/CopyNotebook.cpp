#include "Notebook/CopyNotebook.h"

#include "Boxes/EvaluationServices.h"
#include "Cells/CellContent.h"
#include "Cells/CellOperations.h"
#include "Cells/EditCell.h"
#include "Files/Opening/ReferencedFiles.h"
#include "Files/StoredText.h"
#include "Notebook/CellCounters.h"
#include "Notebook/CellGroups.h"
#include "Notebook/NotebookVariables.h"

#include <unordered_map>
#include <utility>

namespace {

using Copies = std::unordered_map<Cell const*, Cell*>;

Cell* copyOfNearestHead(Cell const& original, Copies const& copies)
{
    for (Cell const* head = original.parentCell; head; head = head->parentCell)
        if (auto const copy = copies.find(head); copy != copies.end())
            return copy->second;
    return nullptr;
}

bool isWholeGroupCopied(Cell& head, Copies const& copies)
{
    Cell const* const behind = LastCellOfGroup(head).node().next;
    for (Cell const* member = &head; member != behind; member = member->node().next)
        if (!copies.contains(member))
            return false;
    return true;
}

}

void BecomeCopyOf(Notebook const& original, Notebook& copy)
{
    copy.isCopy = true;
    copy.origin = original.origin;
    if (copy.getStyleDefinitions() != original.getStyleDefinitions())
        copy.setStyleDefinitions(original.getStyleDefinitions());
    copy.setOwnStyle(original.ownStyle());
}

void CopyCells(std::vector<Cell*> const& originals, Notebook& notebook)
{
    if (originals.empty())
        return;
    BecomeCopyOf(originals.front()->notebook(), notebook);
    auto const& copiedBefore = originals.front()->notebook().copiedCounters;
    Copies copies;
    Cell const* last = nullptr;
    for (Cell* const original : originals) {
        Cell& copy = notebook.cells.insertBehind(DuplicateUnchanged(*original, notebook));
        copy.parentCell = copyOfNearestHead(*original, copies);
        copies[original] = &copy;
        if (std::exchange(last, original) != original->node().previous ||
            copiedBefore.contains(original->number))
            notebook.copiedCounters[copy.number] = CountersBefore(*original);
    }
    // What is left of a group must not hide what it comes to stand before.
    for (Cell* const original : originals)
        if (original->group && !isWholeGroupCopied(*original, copies))
            copies[original]->group.reset();
}

LiveOwner<Notebook> CopyNotebook(Notebook& notebook)
{
    const LiveRef<Notebook> original = notebook;
    GetEvaluationServices().keepValues(notebook);
    if (!original)
        return nullptr;
    LiveOwner<Notebook> copy = LiveOwner<Notebook>::make();
    BecomeCopyOf(*original, *copy);
    copy->name = original->name;
    ReferToSameFiles(*copy, *original);
    copy->fileKind = original->fileKind;
    for (const CommandOrOption option : NotebookVariables::Options)
        if (const ExprRef value = original->variables().option(option))
            copy->variables().setOption(option, value.get());
    std::vector<Cell*> cells;
    cells.reserve(std::size_t(original->cells.size()));
    for (Cell& cell : original->cells)
        cells.push_back(&cell);
    CopyCells(cells, *copy);
    return copy;
}

void SetTextOfCopy(Cell& cell, std::string text)
{
    SetStoredText(cell, std::move(text));
    cell.content = nullptr;
    cell.forgetStyle();
}
