// The label of a cell in its left margin, such as In[1]:=, and the cell's background and frame.
#pragma once

struct cellRecord;

void NoteDrawCellLabel(cellRecord const& cell);
void NoteDrawCellBackgroundAndFrame(cellRecord const& cell);
