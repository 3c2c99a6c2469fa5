// The square at the bottom of a cell's bracket: dragging it makes the cell higher or lower.
#pragma once

#include "Foundation/Geometry.h"

#include <memory>

class Notebook;
class NotebookPress;
struct Cell;

// The button went down there, in the cell's coordinates.
std::unique_ptr<NotebookPress> PressCellSizeHandle(Notebook& notebook, Cell& cell, Point point);
