// The label of a cell in its left margin, such as In[1]:=, and the cell's background and frame.
#pragma once

#include "Foundation/Geometry.h"

class NGraphics;
struct cellRecord;

// Of the label that stands at the left; empty without one.
NRect NoteCellLabelRect(cellRecord const& cell);
void NoteDrawCellLabel(NGraphics& graphics, cellRecord const& cell);
void NoteDrawCellBackgroundAndFrame(NGraphics& graphics, cellRecord const& cell);
