// The small cells around a cell, which its options ask for: labels at the frame (CellFrameLabels) and the
// sign before it (CellDingbat), such as the bullet of an item. They are made, laid out and drawn with the
// cell.
#pragma once

#include "Foundation/Geometry.h"

class Graphics;
struct Cell;

// Before the cell's own layout, which has to leave room for them.
void UpdateAttachedCells(Cell& cell);
// After it.
void PlaceAttachedCells(Cell& cell);
// Null elsewhere. All in the cell's coordinates.
Cell* CellAttachedAt(Cell const& cell, Point point);
void DrawAttachedCells(Graphics& graphics, Cell const& cell, Rect const& area);
