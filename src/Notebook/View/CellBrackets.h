// The brackets at the right edge of a cell: its own, with small marks that tell what kind it is of, and one
// for each group around it, further out. Coordinates begin at the cell's top left corner.
#pragma once

#include "Foundation/Geometry.h"

class Graphics;
struct Cell;

void DrawCellBracket(Graphics& graphics, Cell const& cell);
void DrawGroupBrackets(Graphics& graphics, Cell const& cell);
// Marks say that the cell waits for its evaluation, or is being evaluated.
void DrawEvaluationMarks(Graphics& graphics, Cell const& cell);
// Which bracket a click means: 0 for the cell's own, else that of the group so many levels out; -1 beside
// them.
int BracketLevelAt(Cell const& cell, FixCoord x);
// The highlight of what is selected: brackets, and the bar between cells.
void DrawCellSelection(Graphics& graphics, Cell const& cell);
