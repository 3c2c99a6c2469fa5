// What the pointer shows of the boxes under it.
#pragma once

#include "Cells/CellContent.h"

class Box;

// The point is in the coordinates of the cell.
PointedContent PointAtBoxes(Box& root, Point point);
