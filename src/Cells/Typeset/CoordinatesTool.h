// The tool that reads coordinates off a graphic: a tooltip says them, clicks leave markers, and copying gives
// theirs. Markers stand in one graphic at a time, and go with the tool.
#pragma once

#include "Cells/ReleasedPress.h"
#include "Expressions/ExprObject.h"

#include <memory>
#include <optional>
#include <string>

class Box;
class GraphicsBox;
class Graphics;
class Notebook;

// A click adds a point, with Option held a rectangle; with Command it takes away the marker there. The point
// is in the cell's own coordinates.
std::unique_ptr<ReleasedPress> PressCoordinatesTool(Cell& cell, GraphicsBox const& graphic, Point point,
                                                    unsigned modifiers);
// Null where there is none to show.
ExprRef CoordinatesTooltip(Box& root, Point point);
void DrawCoordinateMarkers(Cell const& cell, Graphics& graphics);
// None when the selection is in no graphic with markers.
std::optional<std::u16string> CopiedCoordinates(Notebook& notebook);
