// The parents of cells by the grouping rules of their styles, or as the user has grouped them.
#pragma once

#include <vector>

class Notebook;
struct cellRecord;

// From the first changed cell to the one behind the last, null for none, and on to where nothing is different
// from before. Answers the last cell that it has looked at, and which have got another parent.
struct GroupedCells
{
    cellRecord* last;
    std::vector<cellRecord*> moved;
};
GroupedCells GroupCells(Notebook& notebook, cellRecord& first, cellRecord const* behind);
