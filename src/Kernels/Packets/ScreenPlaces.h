// Where on the desktop something in a cell stands.
#pragma once

#include "Foundation/Geometry.h"

struct Cell;

// As it came for a cell that no window shows.
Rect OnDesktop(Cell const& cell, Rect const& inCell);
