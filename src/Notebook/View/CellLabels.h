// The label of a cell in its left margin, such as In[1]:=, and the cell's background and frame.
#pragma once

class Graphics;
struct Cell;

void DrawCellLabel(Graphics& graphics, Cell const& cell);
void DrawCellBackgroundAndFrame(Graphics& graphics, Cell const& cell);
