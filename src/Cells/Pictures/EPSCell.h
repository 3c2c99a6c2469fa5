// Cells from the PostScript of files and other programs.
#pragma once

#include "Cells/CellRecord.h"

#include <string_view>

// The cell that this program has put into the comments, else a picture of the text; null for a damaged file.
// Whoever made the file, nothing in it runs by itself: a cell that would do so stays a picture.
CellHandle MakeCellFromEPS(std::string_view bytes, Notebook& notebook);
