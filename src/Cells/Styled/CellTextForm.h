// A cell shown as its expression: text that can be edited, and that makes the cell again.
#pragma once

#include <memory>
#include <string>
#include <string_view>

class CellContent;
struct cellRecord;

// Of any text, also one that makes no cell.
std::unique_ptr<CellContent> MakeTextForm(cellRecord& cell, std::u16string expression);
std::unique_ptr<CellContent> MakeTextForm(cellRecord& cell, std::string_view bytes);
// The cell becomes what its text says. False when that is none, and the cell stays as it is.
bool ReadCellFromTextForm(cellRecord& cell);
