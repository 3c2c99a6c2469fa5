// What the mouse says about a place in a notebook: by the cursor, in the status area, in a tooltip.
#pragma once

#include "Cells/CellContent.h"

// In the cell's coordinates.
PointedContent PointAtCell(Cell& cell, Point point);
