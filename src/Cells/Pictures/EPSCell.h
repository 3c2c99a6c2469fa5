// Cells from the PostScript of files and other programs, and those that pictures carry along.
#pragma once

#include "Cells/Cell.h"

#include <string_view>

// The cell that this program has put into the comments, else a picture of the text; null for a damaged file.
// Whoever made the file, nothing in it runs by itself: a cell that would do so stays a picture.
CellOwner MakeCellFromEPS(std::string_view bytes, Notebook& notebook);

// Under this name a picture has the expression of the cell that it shows.
constexpr char const* CarriedCellName = "QuorvellineCell";
// Null for anything but a cell that does nothing by itself.
CellOwner ReadCarriedCell(std::string_view expression, Notebook& notebook);
