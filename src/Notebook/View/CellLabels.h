// The label of a cell in its left margin, such as In[1]:=, and the cell's background and frame.
#pragma once

class NGraphics;
struct cellRecord;

void NoteDrawCellLabel(NGraphics& graphics, cellRecord const& cell);
void NoteDrawCellBackgroundAndFrame(NGraphics& graphics, cellRecord const& cell);
