// What of a cell's content is copied and pasted, and how one kind of content becomes a part of another:
// formulas go into text, text into formulas.
#pragma once

#include "Boxes/Writing/BoxWriters.h"
#include "Cells/CellRecord.h"
#include "Cells/ContentSelection.h"
#include "Editing/Actions/Templates.h"

#include <string>

class CellContent;
class CellList;

// A copy of what is selected in there, as the content of a cell of the notebook; null for a caret.
CellHandle CopySelectedContent(cellRecord& cell, ContentSelection const& selection, Notebook& notebook);
// What people read of it; empty without a selection in a content.
std::u16string SelectedPlainText(Notebook& notebook);

CellHandle MakePieceOfBoxes(BoxSlot boxes, char const* form, Notebook& notebook);
CellHandle MakePieceOfText(std::u16string text, Notebook& notebook);

// How the contents of cells go into another.
struct PieceUse
{
    PostSelectionType placement = PostSelectionType::After;
    bool fillsTemplate = false; // what is selected goes into the placeholder for it
    bool keepsTextCell = false; // a single cell of text stands as a cell in a formula
    char const* form = nullptr; // that a formula keeps among boxes of another one
};
// Puts the contents of these cells in the place of what is selected, a line for each. False when that changed
// nothing.
bool InsertContents(CellContent& target, ContentSelection& selection, CellList const& cells,
                    PieceUse const& use = {});

// A piece as a new cell of that style. Plain text becomes what would be typed there.
CellHandle MakeCellOfPiece(cellRecord& piece, cellRecord const& styled);

// The characters that people read; formulas as the mode says.
std::u16string PlainTextOfCell(cellRecord& cell, BoxTextMode mode = BoxTextMode::PlainText);
