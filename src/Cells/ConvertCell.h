// Text cells become formulas and formulas text when a cell gets a style that asks for the other form.
#pragma once

#include "Cells/Cell.h"

#include <optional>
#include <string>

// A content, or the text of one that nobody has read yet. Where that says it in the other form, it becomes
// the right one when somebody reads it, or in one of the next idle passes.
struct CellForm
{
    CellType type;
    std::unique_ptr<CellContent> content;
    StoredRange written = {};
};

// The characters of boxes that are nothing else, as a text has them.
std::optional<std::u16string> CharactersOf(ExprObject const& boxes);
// The content in that form, Text or Typeset; null when the cell has it already, shows as its expression, or
// holds neither.
std::unique_ptr<CellContent> ContentInForm(Cell& cell, CellType form);
// In the form that its style asks for. None when the cell has it already, or when the style converts nothing
// (FormatTypeAutoConvert).
std::optional<CellForm> FormForStyle(Cell& cell);
// The same for an input that another kernel shall read.
std::optional<CellForm> FormForKernel(Cell& cell);

// Puts another form in the cell and gives what was there. A selection inside goes to the same place in the
// new one, as far as there is such a place.
CellForm ExchangeForm(Cell& cell, CellForm form);

// Whether the cell's text still says the content in the other form.
bool IsConversionPending(Cell const& cell);
// Before the cell's style changes, by which that text is read.
void FinishConversion(Cell& cell);
// In an idle pass, for a cell that comes into a notebook.
void FinishConversionWhenIdle(Cell& cell);
