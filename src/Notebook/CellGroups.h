// Groups of cells. There is no list of them: each cell names the head of the innermost group that it is in,
// and the head comes first.
#pragma once

#include "Cells/Cell.h"

#include <functional>

class Notebook;

// How many groups a cell is in; a head counts its own.
int CellGroupDepth(Cell const& cell);
// The head so many levels up, a head itself being the first; null when there are not so many.
Cell* CellNthParent(Cell& cell, int level);
// The head itself counts.
bool CellIsInGroupOf(Cell const& head, Cell const& cell);
bool CellIsGroupHead(Cell const& cell);
// The last cell of the group that the cell heads; the cell itself when it heads none.
Cell& LastCellOfGroup(Cell& head);
// Out of the cells that an inline cell stands in.
Cell& OutermostCell(Cell& cell);

// Of the group that the cell heads; open for every other cell.
GroupState::Kind CellGroupState(Cell const& cell);
void SetCellGroupOpen(Cell& head, bool isOpen);
void SetCellGroupState(Cell& head, GroupState state);
// For a head that is about to go, with its state: what it has hidden shows, and opens the groups that it
// joins.
void ShowGroupWithoutHead(Cell& head);
// Opens every closed group that hides the cell; false when none does.
bool OpenGroupsHidingCell(Cell& cell);

// Whether the user groups the cells, not the rules of their styles.
bool IsGroupedByHand(Notebook& notebook);
// Works out all parents, and who is hidden.
void ComputeAutomaticCellGroups(Notebook& notebook);
// The same after a change of the cells from the first up to the one behind, null for the end, and no further
// than it reaches. `open` gets each closed group that a shown cell has come into, and answers whether it has
// opened it; else the cell is hidden.
void RegroupCells(Notebook& notebook, Cell& first, Cell const* behind,
                  std::function<bool(Cell& head)> const& open);
