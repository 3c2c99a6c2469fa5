// What of a cell's content is copied and pasted: a piece is the content of a cell of its own.
#pragma once

#include "Boxes/BoxSlot.h"
#include "Cells/Cell.h"
#include "Cells/ContentSelection.h"

#include <string>

// A copy of what is selected in there, as the content of a cell of the notebook; null for a caret.
CellOwner CopySelectedContent(Cell& cell, ContentSelection const& selection, Notebook& notebook);
// What people read of it; empty without a selection in a content.
std::u16string SelectedPlainText(Notebook& notebook);

CellOwner MakePieceOfBoxes(BoxSlot boxes, char const* form, Notebook& notebook);
CellOwner MakePieceOfText(std::u16string text, Notebook& notebook);

// Of a cell that nobody shows only that text is left, and its options.
void BecomePlainText(Cell& cell, std::u16string text);

// A piece as a new cell of that style. Plain text becomes what would be typed there.
CellOwner MakeCellOfPiece(Cell& piece, Cell const& styled);
