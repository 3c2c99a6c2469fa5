#include "Notebook/CellTags.h"

#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/EditCell.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Notebook.h"

#include <algorithm>

namespace {

bool changeTags(Cell& cell, std::vector<std::string> tags)
{
    if (tags == cell.tags)
        return false;
    CellChanged(cell, CellChange::Options); // reads what the file says before that is outdated
    cell.tags = std::move(tags);
    return true;
}

// Cells inside a content that nobody has read are looked for only where it names tags.
std::vector<Cell*> inlineCells(Cell& cell)
{
    const bool mayHaveTags = cell.content || cell.unreadText().find("CellTags") != std::string_view::npos;
    if (!mayHaveTags)
        return {};
    const CellScope scope(
        cell); // a cell that shows its expression is not read for this, which would change it
    return cell.content ? cell.content->inlineCells() : std::vector<Cell*>();
}

}

bool AddCellTags(Cell& cell, std::span<const std::string> tags)
{
    std::vector<std::string> all = cell.tags;
    for (std::string const& tag : tags)
        if (std::ranges::find(all, tag) == all.end())
            all.push_back(tag);
    return changeTags(cell, std::move(all));
}

bool RemoveCellTags(Cell& cell, std::span<const std::string> tags)
{
    std::vector<std::string> rest = cell.tags;
    std::erase_if(rest, [&](std::string const& tag) { return std::ranges::find(tags, tag) != tags.end(); });
    return changeTags(cell, std::move(rest));
}

Cell* FindTaggedCell(Notebook& notebook, std::string_view tag, int index)
{
    std::vector<LiveRef<Cell>> const& cells = notebook.tagIndex.cellsWith(notebook, tag);
    const int place = index > 0 ? index - 1 : index + int(cells.size());
    return index != 0 && place >= 0 && place < int(cells.size()) ? cells[std::size_t(place)].get() : nullptr;
}

bool SelectCellsWithTag(Notebook& notebook, std::string_view tag)
{
    std::vector<LiveRef<Cell>> cells = notebook.tagIndex.cellsWith(notebook, tag);
    if (cells.empty())
        return false;
    for (LiveRef<Cell>& cell : cells) {
        cell = OutermostCell(*cell);
        OpenGroupsHidingCell(*cell);
    }
    SelectCells(notebook, cells);
    return true;
}

std::vector<std::string> CollectCellTags(Notebook& notebook)
{
    return notebook.tagIndex.tags(notebook);
}

std::vector<std::string> CollectSelectedCellTags(Notebook const& notebook)
{
    std::vector<std::string> tags;
    for (Cell const* const cell : SelectedCells(notebook))
        for (std::string const& tag : cell->tags)
            if (std::ranges::find(tags, tag) == tags.end())
                tags.push_back(tag);
    return tags;
}

std::vector<LiveRef<Cell>> const& CellTagIndex::cellsWith(Notebook& notebook, std::string_view tag)
{
    static const std::vector<LiveRef<Cell>> none;
    build(notebook);
    auto const found = cells.find(std::string(tag));
    return found == cells.end() ? none : found->second;
}

std::vector<std::string> const& CellTagIndex::tags(Notebook& notebook)
{
    build(notebook);
    return order;
}

void CellTagIndex::build(Notebook& notebook)
{
    if (stamp == notebook.cells.stamp())
        return;
    cells.clear();
    order.clear();
    for (Cell& cell : notebook.cells)
        add(cell);
    stamp = notebook.cells.stamp();
}

void CellTagIndex::add(Cell& cell)
{
    for (std::string const& tag : cell.tags) {
        std::vector<LiveRef<Cell>>& tagged = cells[tag];
        if (tagged.empty())
            order.push_back(tag);
        tagged.emplace_back(cell);
    }
    for (Cell* const inside : inlineCells(cell)) {
        inside->parentCell = &cell; // as layout does it, which they may not have seen yet
        add(*inside);
    }
}
