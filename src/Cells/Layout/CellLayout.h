// Cells get a height. ValidateCell is for whoever needs one to be right now and may wait for values;
// LayoutCell never waits.
#pragma once

#include "Foundation/LiveRef.h"

struct cellRecord;

bool IsCellValid(cellRecord const& cell);
void LayoutCell(cellRecord& cell);
void ValidateCell(LiveRef<cellRecord> cell);
// It alone has to be laid out again; CellChanged tells the cells around it, too.
void InvalidateCellLayout(cellRecord& cell);
// All that it shows is made anew, though nothing in the cell has changed.
void FormatCellAnew(cellRecord& cell);
