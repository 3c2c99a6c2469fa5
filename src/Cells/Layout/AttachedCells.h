// The small cells around a cell, which its options ask for: labels at the frame (CellFrameLabels) and the
// sign before it (CellDingbat), such as the bullet of an item. They are made, laid out and drawn with the
// cell.
#pragma once

#include "Foundation/Geometry.h"

class NGraphics;
struct cellRecord;

// Before the cell's own layout, which has to leave room for them.
void UpdateAttachedCells(cellRecord& cell);
// After it.
void PlaceAttachedCells(cellRecord& cell);
// Null elsewhere. All in the cell's coordinates.
cellRecord* CellAttachedAt(cellRecord const& cell, NPoint point);
void CellDrawAttached(NGraphics& graphics, cellRecord const& cell, NRect const& area);
