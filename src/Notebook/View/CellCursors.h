// What the mouse cursor says about a place in a notebook.
#pragma once

#include "Foundation/Geometry.h"
#include "Platform/Cursors.h"

struct cellRecord;

// In the cell's coordinates.
MouseCursor NoteCursorAt(cellRecord& cell, NPoint point);
