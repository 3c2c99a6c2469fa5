// A cell shown as its expression: text that can be edited, and that makes the cell again.
#pragma once

#include <memory>
#include <string_view>

class CellContent;
class ExprObject;
struct Cell;

// Of any text, also one that makes no cell.
std::unique_ptr<CellContent> MakeTextForm(Cell& cell, std::string_view bytes);
// Somebody may have given parts of it styles.
std::unique_ptr<CellContent> MakeTextForm(Cell& cell, ExprObject const& styledText);
// The cell becomes what its text says. False when that is none, and the cell stays as it is.
bool ReadCellFromTextForm(Cell& cell);
