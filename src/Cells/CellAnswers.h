// What boxes ask of the cell around them (Boxes/CellServices.h), and how they get the cells that stand among
// them.
#pragma once

#include <set>
#include <string>

// Once at start-up.
void ConnectBoxesToCells();
// The tags to which a number refers somewhere, and which no cell had when that was laid out.
std::set<std::string> const& TagsWithoutCell();
