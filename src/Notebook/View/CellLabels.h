// What stands around a cell's content: its label, such as In[1]:=, the small cells at its sides, the triangle
// that opens and closes its group, its background and its frame.
#pragma once

#include "Foundation/Geometry.h"

struct cellRecord;

void NoteDrawCellLabel(cellRecord const& cell);
void NoteDrawCellBackgroundAndFrame(cellRecord const& cell);
void NoteDrawAttachedCells(cellRecord const& cell, NRect const& area);
// Empty without one.
NRect NoteGroupOpenerRect(cellRecord const& cell);
void NoteDrawGroupOpener(cellRecord const& cell);
