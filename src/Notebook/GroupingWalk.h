// The parents of cells by the grouping rules of their styles, or as the user has grouped them.
#pragma once

#include <vector>

class Notebook;
struct Cell;

// From the first changed cell to the one behind the last, null for none, and on to where nothing is different
// from before. Answers the last cell that it has looked at, and which have got another parent.
struct GroupedCells
{
    Cell* last;
    std::vector<Cell*> moved;
};
GroupedCells GroupCells(Notebook& notebook, Cell& first, Cell const* behind);
