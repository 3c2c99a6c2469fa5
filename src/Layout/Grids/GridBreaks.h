// Where tall boxes can be cut between pages.
#pragma once

#include "Foundation/Geometry.h"

#include <span>
#include <vector>

class Box;
class GridBox;

// The heights, downward from its top, at which nothing in the box is cut when its baseline lies there:
// between lines, and between the rows of a grid, also where it stands in brackets or beside something else.
std::vector<FixCoord> BoxBreakPositions(Box const& box, FixCoord baseline);

// The heights, downward from the top, at which nothing in the grid is cut when its baseline lies there:
// between rows, where no item reaches over the gap, or within a single row where all its items can be cut at
// once.
std::vector<FixCoord> GridBreakPositions(GridBox const& grid, FixCoord baseline);

// Where both of two boxes side by side can be cut: at a place of each that does not cut the other.
struct BreakList
{
    std::vector<FixCoord> places;
    FixCoord bottom = 0;
};
BreakList MergeLineBreaks(BreakList const& a, BreakList const& b);
