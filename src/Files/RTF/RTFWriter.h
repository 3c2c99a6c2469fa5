// Cells as RTF, the form in which word processors take styled text. Formulas that no line of text can hold
// and graphics go as pictures.
#pragma once

#include <string>

class CellList;

std::string WriteRTF(CellList const& cells);
