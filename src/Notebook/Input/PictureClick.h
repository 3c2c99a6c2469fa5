// Pictures that play when they are clicked.
#pragma once

#include "Foundation/Geometry.h"

#include <memory>

class NotebookPress;
struct Cell;

// After a double click: what moves or sounds, or the pictures side by side in a group, one after another.
// False when there is nothing to play.
bool PlayClickedPicture(Cell& cell);
// A plot sounds as long as the button is held on it. Null for any other place.
std::unique_ptr<NotebookPress> PressSoundOfPlot(Cell& cell, Point point);
