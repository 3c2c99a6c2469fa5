// The label of a cell in its left margin, such as In[1]:=, and the cell's background and frame.
#pragma once

#include "Foundation/Geometry.h"

struct cellRecord;

// Of the label that stands at the left; empty without one.
NRect NoteCellLabelRect(cellRecord const& cell);
void NoteDrawCellLabel(cellRecord const& cell);
void NoteDrawCellBackgroundAndFrame(cellRecord const& cell);
