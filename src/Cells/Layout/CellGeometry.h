// Where things stand in a cell. Coordinates begin at its top left corner; the view adds place and scrolling.
#pragma once

#include "Foundation/Geometry.h"

struct cellRecord;

// The whole cell, as wide as the notebook's place for cells.
NRect CellBounds(cellRecord const& cell);
NRect CellContentBounds(cellRecord const& cell);
// The same with the frame and its margins.
NRect CellFrameRect(cellRecord const& cell);
// How wide lines may be.
FixCoord ComputeCellFormatWidth(cellRecord const& cell);

FixCoord CellTopInset(cellRecord const& cell);
FixCoord CellBottomInset(cellRecord const& cell);
FixCoord CellLeftIndent(cellRecord const& cell);
FixCoord CellBracketAreaWidth(cellRecord const& cell);
// The cell's own bracket; empty without one.
NRect CellBracketRect(cellRecord const& cell);
