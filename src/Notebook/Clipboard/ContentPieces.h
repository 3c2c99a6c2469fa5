// What of a cell's content is copied and pasted: a piece is the content of a cell of its own.
#pragma once

#include "Boxes/BoxSlot.h"
#include "Cells/CellRecord.h"
#include "Cells/ContentSelection.h"
#include "Cells/TextUse.h"

#include <string>

// A copy of what is selected in there, as the content of a cell of the notebook; null for a caret.
CellHandle CopySelectedContent(cellRecord& cell, ContentSelection const& selection, Notebook& notebook);
// What people read of it; empty without a selection in a content.
std::u16string SelectedPlainText(Notebook& notebook);

CellHandle MakePieceOfBoxes(BoxSlot boxes, char const* form, Notebook& notebook);
CellHandle MakePieceOfText(std::u16string text, Notebook& notebook);

// Of a cell that nobody shows only its text is left.
void BecomePlainText(cellRecord& cell, TextUse use);

// A piece as a new cell of that style. Plain text becomes what would be typed there.
CellHandle MakeCellOfPiece(cellRecord& piece, cellRecord const& styled);
