// What others do with a cell, whatever it holds. All of them load the content when they need it.
#pragma once

#include "Cells/Cell.h"
#include "Cells/ContentSelection.h"
#include "Cells/TextUse.h"

class Graphics;

// A new cell with empty content. Without a type it gets what its style asks for.
CellOwner NewCellInNotebook(Notebook& notebook, char const* styleName);
CellOwner NewCellInNotebook(Notebook& notebook, char const* styleName, CellType type);
// A copy with all that is in it, for the same notebook or another one. Whoever makes it may change it.
CellOwner DuplicateCell(Cell const& cell, Notebook& notebook);
// One that is put somewhere as it is: the original's text in the file still says all about it.
CellOwner DuplicateUnchanged(Cell const& cell, Notebook& notebook);

// What shows of it, its text form too.
std::u16string TextOfCell(Cell& cell, TextUse use = TextUse::Reading);

// Drops one form when the other is there.
void ShowCellAsText(Cell& cell, bool asText);

// Paints the cell's content, in the cell's coordinates.
void DrawContentOfCell(Graphics& graphics, Cell& cell, Rect const& area);
