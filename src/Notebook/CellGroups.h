// Groups of cells. There is no list of them: each cell names the head of the innermost group that it is in,
// and the head comes first.
#pragma once

#include "Cells/CellRecord.h"

#include <functional>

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
// Out of the cells that an inline cell stands in.
cellRecord& OutermostCell(cellRecord& cell);

// Of the group that the cell heads; open for every other cell.
GroupState::Kind CellGroupState(cellRecord const& cell);
void SetCellGroupOpen(cellRecord& head, bool isOpen);
void SetCellGroupState(cellRecord& head, GroupState state);
// For a head that is about to go, with its state: what it has hidden shows, and opens the groups that it
// joins.
void ShowGroupWithoutHead(cellRecord& head);
// Opens every closed group that hides the cell; false when none does.
bool OpenGroupsHidingCell(cellRecord& cell);

// Whether the user groups the cells, not the rules of their styles.
bool IsGroupedByHand(Notebook& notebook);
// Works out all parents, and who is hidden.
void ComputeAutomaticCellGroups(Notebook& notebook);
// The same after a change of the cells from the first up to the one behind, null for the end, and no further
// than it reaches. `open` gets each closed group that a shown cell has come into, and answers whether it has
// opened it; else the cell is hidden.
void RegroupCells(Notebook& notebook, cellRecord& first, cellRecord const* behind,
                  std::function<bool(cellRecord& head)> const& open);
