// A cell's label, such as In[1]:=, and its tags. The label stands at the left of the content where the margin
// has room for it; otherwise it begins a line above the content, in which the tags stand too.
#pragma once

#include "Foundation/Geometry.h"

#include <string>

class Graphics;
class Notebook;
struct Cell;
struct CellStyle;

CellStyle* CellLabelStyle(Notebook& notebook);
bool CellLabelIsAtLeft(Cell const& cell);
// Of the label alone, when it stands at the left.
FixCoord CellLabelWidth(Cell const& cell);
// With the sign that may stand before the content.
FixCoord CellMarginLabelWidth(Cell const& cell);

// Empty when the cell has no such line.
std::u16string CellHeaderLineText(Cell const& cell);
FixCoord CellHeaderLineHeight(Cell const& cell);
void DrawCellHeaderLine(Graphics& graphics, Cell const& cell, Rect const& area);
