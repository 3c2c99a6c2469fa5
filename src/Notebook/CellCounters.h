// Cells number themselves: their styles set counters and add to them as the cells follow one another. Nothing
// is counted beforehand; the list's totals tell what a counter is behind any cell.
#pragma once

#include <string_view>
#include <utility>
#include <vector>

class Notebook;
struct cellRecord;

// Behind the cell; 0 for a counter that nothing has set. "Page" is the cell's page.
int CellCounterValue(cellRecord& cell, std::string_view name);
// All that were set or added to up to there. Names are interned.
std::vector<std::pair<char const*, int>> CellCounterValues(cellRecord& cell);
