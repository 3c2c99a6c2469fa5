// The sign in the bracket of a cell that holds errors. A click on it tells them.
#pragma once

#include "Foundation/Geometry.h"

class NGraphics;
struct cellRecord;
class Notebook;

// Its option says so, or its boxes could not be read or laid out.
bool CellEmphasizesErrors(cellRecord const& cell);
// Empty without errors.
NRect NoteErrorIconRect(cellRecord const& cell);
void NoteDrawErrorIcon(NGraphics& graphics, cellRecord const& cell);
// What is wrong with the cell's boxes goes where errors go.
void ReportCellErrors(cellRecord& cell);
// The same of all cells, for those who see no signs.
void ReportBoxErrors(Notebook& notebook);
