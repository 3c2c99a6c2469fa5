// The sign in the bracket of a cell that holds errors. A click on it tells them.
#pragma once

#include "Foundation/Geometry.h"

class Graphics;
struct Cell;
class Notebook;

// Whether the cell's option says so, or its boxes could not be read or laid out.
bool CellEmphasizesErrors(Cell const& cell);
// Empty without errors.
Rect ErrorIconRect(Cell const& cell);
void DrawErrorIcon(Graphics& graphics, Cell const& cell);
// What is wrong with the cell's boxes goes where errors go.
void ReportCellErrors(Cell& cell);
// The same of all cells, for those who see no signs.
void ReportBoxErrors(Notebook& notebook);
