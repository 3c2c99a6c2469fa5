// Cells become pictures of themselves.
#pragma once

#include "Cells/Cell.h"

#include <span>
#include <string_view>
#include <vector>

class ExprObject;

// Whether that is the name of a picture's format, and not of a form that formulas and text can have.
bool IsPictureFormat(std::string_view format);
bool CanMakePicture(std::string_view format);
// Controls, and values that change: what a picture of the cell would no longer be.
bool HoldsDynamicContent(Cell& cell);
// A cell in the same style that shows what the content looks like now; null where the format can't be made. A
// cell that is such a picture already becomes none.
CellOwner PictureOfCell(Cell& cell, std::string_view format);
// The cell that a picture carries, or else the text in it, or the shapes that it consists of, as input.
CellOwner CellOfPicture(Cell& picture);

// Shows the contents one after another, each for as long as the first cell's AnimationDisplayTime says; null
// when no movie can be made of them.
CellOwner MovieOfCells(std::span<Cell* const> cells);
// A cell for each picture of a movie; none for what is no movie.
std::vector<CellOwner> PicturesOfMovie(Cell& cell);
