// Small signs inside a cell's bracket: what kind of cell it is, and what can be done with it.
#pragma once

#include "Foundation/Geometry.h"

struct cellRecord;

void NoteDrawBracketMarks(cellRecord const& cell, NRect const& bracket);
