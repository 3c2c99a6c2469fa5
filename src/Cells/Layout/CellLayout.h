// Cells get a height. ValidateCell is for whoever needs one to be right now and may wait for values;
// LayoutCell never waits.
#pragma once

#include "Foundation/LiveRef.h"

struct cellRecord;

bool IsCellValid(cellRecord const& cell);
void LayoutCell(cellRecord& cell);
void ValidateCell(LiveRef<cellRecord> cell);
// It has to be laid out again, and what is around it with it.
void InvalidateCellLayout(cellRecord& cell);
// The same, and all that it shows is made anew, though nothing in the cell has changed.
void FormatCellAnew(cellRecord& cell);
