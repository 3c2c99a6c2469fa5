// Text cells become formulas and formulas text when a cell gets a style that asks for the other form.
#pragma once

#include "Cells/CellRecord.h"

// The content in that form, Text or Typeset; null when the cell has it already, shows as its expression, or
// holds neither.
std::unique_ptr<CellContent> ContentInForm(cellRecord& cell, CellType form);
// In the form that its style asks for; null as well when the style converts nothing (FormatTypeAutoConvert).
std::unique_ptr<CellContent> ContentForStyle(cellRecord& cell);

// Puts other content in the cell and gives what was there. A selection inside goes to the same place in the
// new one, as far as there is such a place.
std::unique_ptr<CellContent> ExchangeContent(cellRecord& cell, std::unique_ptr<CellContent> content);
