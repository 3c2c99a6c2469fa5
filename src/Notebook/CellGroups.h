// Groups of cells. There is no list of them: each cell names the head of the innermost group that it is in,
// and the head comes first.
#pragma once

struct cellRecord;
class Notebook;

// How many groups a cell is in; a head counts its own.
int CellGroupDepth(cellRecord const& cell);
// The head so many levels up, a head itself being the first; null when there are not so many.
cellRecord* CellNthParent(cellRecord& cell, int level);
// The head itself counts.
bool CellIsInGroupOf(cellRecord const& head, cellRecord const& cell);
bool CellIsGroupHead(cellRecord const& cell);
// The last cell of the group that the cell heads; the cell itself when it heads none.
cellRecord& LastCellOfGroup(cellRecord& head);
// Whether a closed group hides it.
bool CellIsShown(cellRecord const& cell);

void SetCellGroupOpen(cellRecord& head, bool isOpen);

// Works out all parents by the grouping rules of the cells' styles, and who is hidden.
void ComputeAutomaticCellGroups(Notebook& notebook);
