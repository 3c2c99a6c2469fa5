// Cells get a height. ValidateCell is for whoever needs one to be right now and may wait for values;
// LayoutCell never waits.
#pragma once

#include "Foundation/LiveRef.h"

struct Cell;

bool IsCellValid(Cell const& cell);
void LayoutCell(Cell& cell);
void ValidateCell(LiveRef<Cell> cell);
// The content has taken another room by itself.
void MeasureCellAnew(Cell& cell);
// The cell alone has to be laid out again; CellChanged tells the cells around it, too.
void InvalidateCellLayout(Cell& cell);
// All that it shows is made anew, though nothing in the cell has changed.
void FormatCellAnew(Cell& cell);
