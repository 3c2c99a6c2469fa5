// A cell's label, such as In[1]:=, and its tags. The label stands at the left of the content where the margin
// has room for it; otherwise it begins a line above the content, in which the tags stand too.
#pragma once

#include "Foundation/Geometry.h"

#include <string>

class NGraphics;
class Notebook;
struct cellRecord;
struct sCellStyle;

sCellStyle* CellLabelStyle(Notebook& notebook);
bool CellLabelIsAtLeft(cellRecord const& cell);
// Of the label alone, when it stands at the left.
FixCoord CellLabelWidth(cellRecord const& cell);
// With the sign that may stand before the content.
FixCoord CellMarginLabelWidth(cellRecord const& cell);

// Empty when the cell has no such line.
std::u16string CellHeaderLineText(cellRecord const& cell);
FixCoord CellHeaderLineHeight(cellRecord const& cell);
void CellDrawHeaderLine(NGraphics& graphics, cellRecord const& cell, NRect const& area);
