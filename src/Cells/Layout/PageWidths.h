// How wide pages and lines are for whom.
#pragma once

#include "Foundation/Geometry.h"

struct Cell;

// From the content's left edge to the brackets at the window's right.
FixCoord CellWindowTextWidth(Cell const& cell);
// For output of characters, which a kernel breaks into lines; before magnification.
FixCoord CellOutputFormPageWidth(Cell const& cell);
// Of pictures in the cell, which no page may cut; without an end off paper.
Point MostPictureSize(Cell const& cell);
