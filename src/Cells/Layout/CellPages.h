// Where a cell is divided between pages.
#pragma once

#include "Foundation/Geometry.h"

#include <vector>

struct Cell;

// Distances from the cell's top, which begins at that height of a page; 0 for a break before the cell. One
// line stands neither at the end of a page nor at the beginning of the next one alone.
std::vector<FixCoord> CellPageBreaks(Cell& cell, FixCoord pageHeight, FixCoord placeOnPage);
