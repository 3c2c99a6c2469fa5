// Cells as RTF, the form in which word processors take styled text. Tables have rows; formulas that no line
// of text can hold and graphics go as pictures.
#pragma once

#include <string>

class CellList;
struct Cell;

// Words from within a cell go without its bullet or number.
std::string WriteRTF(CellList const& cells, bool hasLabels = true);
// Whether the cell is a table there.
bool IsTableInRTF(Cell& cell);
