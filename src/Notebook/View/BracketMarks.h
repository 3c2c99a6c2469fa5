// Small signs inside a cell's bracket: what kind of cell it is, and what can be done with it.
#pragma once

#include "Foundation/Geometry.h"

class NGraphics;
struct cellRecord;

// By which a cell with a size of its own is made higher or lower; empty for others.
NRect NoteSizeHandleRect(cellRecord const& cell);
void NoteDrawBracketMarks(NGraphics& graphics, cellRecord const& cell, NRect const& bracket);
