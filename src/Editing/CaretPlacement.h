// Where boxes put a caret that stands at one of their ends.
#pragma once

#include "Foundation/Geometry.h"

class Box;
class Selection;

// Before the box when the selection begins at its position, else behind it; as high as the box, or as said.
void PlaceCaretBeside(Selection& selection, Box const& box, int position, FixCoord x, FixCoord y);
void PlaceCaretBeside(Selection& selection, Box const& box, int position, FixCoord x, FixCoord y,
                      FixCoord ascent, FixCoord descent);
