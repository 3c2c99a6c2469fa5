// One cell with everything around it: brackets, frame, label, selection, openers.
#pragma once

#include "Foundation/Geometry.h"

#include <span>

class Graphics;
class Notebook;
struct Cell;

struct CellView
{
    Point corner;          // of the cell, in the view
    FixCoord sideways = 0; // how far its content is scrolled
    std::span<FixCoord const> pageBreaks = {};
};
// What of the cell lies in the area, which counts in the view. The cell is laid out.
void DrawCell(Graphics& graphics, Cell& cell, CellView const& place, Rect const& area);

// The same without what only people at a window need, and with all of the content, however wide.
void DrawCellOnPaper(Graphics& graphics, Cell& cell, Point corner, Rect const& area);
void DrawBracketsOnPaper(Graphics& graphics, Cell const& cell, Point corner);

// Whether the notebook's window shows light text on dark ground, as the desktop does.
bool HasDarkLook(Notebook& notebook);

// How far the content reaches beyond the room that it has in the window.
FixCoord CellOverflow(Cell const& cell);
