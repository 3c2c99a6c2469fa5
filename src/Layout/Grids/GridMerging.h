// Making one item of several, and several of one. Both answer a grid as large as the block in question, to be
// put in its place.
#pragma once

#include "Layout/Grids/GridBox.h"

// The first item holds what the others held, row after row, and covers the whole block.
BoxSlot MergeGridItems(GridBox const& grid, GridBlock const& block);
// The item stands in its first place alone, and new items in the others.
BoxSlot SplitGridItem(GridBox const& grid, int item);
