// Pages of notebooks on paper, of which cells show the numbers.
#pragma once

#include <optional>
#include <string_view>

class Notebook;
struct Cell;

// A copy, of which each cell has its page.
bool IsOnPaper(Notebook const& notebook);
bool IsPageCounter(std::string_view counter); // "Page" or "LastPage"
// Of such a counter at the cell, for a cell of the reader. A window shows what was counted
// last, and goes on until there is time to count. In print none while pages are being counted, since they
// may refer back.
std::optional<int> PageOnPaper(Cell& cell, std::string_view counter, Notebook const& reader);
// For texts that leave the program: its cells show the pages that they have now.
void CountPagesFor(Notebook& notebook);
// All who ask for pages there get those that they have now.
void CountPagesOf(Notebook& notebook);
