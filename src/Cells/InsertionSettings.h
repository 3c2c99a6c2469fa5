// How the contents of cells go into another one: formulas into text, text into formulas.
#pragma once

#include "Editing/Actions/Templates.h"
#include "Editing/Syntax/TextToBoxes.h"

struct Cell;

// What takes brackets where it would fall apart (Editing/Syntax/NeededBrackets.h).
enum class AddedBrackets : std::uint8_t
{
    AsWritten, // nothing: whoever writes it says all
    Formulas,
    Everything // also a single token stays apart from the words beside it
};

struct InsertionSettings
{
    SelectionAfterInsert placement = SelectionAfterInsert::After;
    bool fillsTemplate = false; // what is selected goes into the placeholder for it
    bool keepsTextCell = false; // a single cell of text stands as a cell in a formula
    char const* form = nullptr; // that a formula keeps among boxes of another one
    AddedBrackets addedBrackets = AddedBrackets::AsWritten;
};

// People select a formula in a text from outside or inside of it. Both are the same formula: that which is
// all of the cell's text, or else the cell.
Cell& FormulaAloneIn(Cell& cell);
// Of a table among words as a spreadsheet would give it; empty for anything else. It holds measured values.
std::u16string TextOfTable(Cell& piece);
// Also where they are written as text.
bool IsForFormulas(Cell const& cell);
// Boxes, the text of a result, or arithmetic in code. Other text is read as it would be typed where it goes.
bool HoldsFormula(Cell& cell);
// Code of others comes this far only when the user wants it. Of his own texts it was none.
SpelledCode SpelledCodeIn(Cell const& piece);
