// Reading coordinates off a picture of a plot: while the tool for that is chosen, clicks and drags mark
// points, with Option a rectangle, and copying gives their coordinates. One picture at a time has marks.
#pragma once

#include "Cells/ReleasedPress.h"

#include <optional>
#include <string>

class Graphics;
class Notebook;

// Null where the cell is no picture, or another tool is chosen.
std::unique_ptr<ReleasedPress> PressPictureCoordinates(Cell& cell, Point point, unsigned modifiers);
void DrawPictureMarks(Cell const& cell, Graphics& graphics);
// Ready to be pasted into code; none when no picture with marks is selected.
std::optional<std::u16string> CopiedPictureCoordinates(Notebook& notebook);
