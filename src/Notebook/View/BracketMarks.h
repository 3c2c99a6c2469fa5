// Small signs inside a cell's bracket: what kind of cell it is, and what can be done with it.
#pragma once

#include "Foundation/Geometry.h"

class Graphics;
struct Cell;

// By which a cell with a size of its own is made higher or lower; empty for others.
Rect CellSizeHandleRect(Cell const& cell);
void DrawBracketMarks(Graphics& graphics, Cell const& cell, Rect const& bracket);
