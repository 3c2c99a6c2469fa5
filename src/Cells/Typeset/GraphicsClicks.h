// The way from a cell to the graphics in it.
#pragma once

#include "Cells/ReleasedPress.h"

struct cellRecord;

// What dragging the mouse from there moves in a graphic; null when nothing does. A click without a movement
// selects, as everywhere else.
std::unique_ptr<ContentPress> PressGraphic(cellRecord& cell, NPoint point, unsigned modifiers);
