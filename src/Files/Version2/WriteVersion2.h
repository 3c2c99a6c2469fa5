#pragma once

#include <functional>
#include <string>

class CellList;
struct Cell;

// The cells as a notebook of version 2, which knows pictures as the programs that draw them. Those come from
// the caller; empty for cells of text.
std::string WriteVersion2(CellList const& cells, std::function<std::string(Cell&)> const& postScriptOf);
