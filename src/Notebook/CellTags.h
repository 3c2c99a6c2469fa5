// Short names by which cells are found, and where a notebook keeps which cells have them.
#pragma once

#include "Cells/Cell.h"

#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

class Notebook;

// False when the cell had them already, or has none of them.
bool AddCellTags(Cell& cell, std::span<const std::string> tags);
bool RemoveCellTags(Cell& cell, std::span<const std::string> tags);

// From 1, or from the end; null when there are not so many. Inline cells count.
Cell* FindTaggedCell(Notebook& notebook, std::string_view tag, int index = 1);
bool SelectCellsWithTag(Notebook& notebook, std::string_view tag);
// In the order of their first cells.
std::vector<std::string> CollectCellTags(Notebook& notebook);
std::vector<std::string> CollectSelectedCellTags(Notebook const& notebook);

// Made when somebody looks for a tag, and again after cells or tags have changed.
class CellTagIndex
{
public:
    std::vector<LiveRef<Cell>> const& cellsWith(Notebook& notebook, std::string_view tag);
    std::vector<std::string> const& tags(Notebook& notebook);
    void invalidate() { stamp = 0; }

private:
    void build(Notebook& notebook);
    void add(Cell& cell);

    std::unordered_map<std::string, std::vector<LiveRef<Cell>>> cells;
    std::vector<std::string> order;
    std::uint32_t stamp = 0; // of the notebook's cells
};
