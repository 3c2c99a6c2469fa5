// The drawing tools: what a press in a graphic makes while one of them is chosen. It shows over the cell
// until it is finished. What takes several clicks stands in the graphic meanwhile; all of it is one change.
#pragma once

#include "Cells/ReleasedPress.h"
#include "Graphics/GraphicsTools.h"
#include "Platform/Cursors.h"

#include <memory>
#include <optional>

class GraphicsBox;
struct Cell;

// None for a tool that draws nothing.
std::optional<MouseCursor> CursorOfDrawingTool(GraphicsTool tool);
// The point is in the cell's own coordinates. Lines and areas with many corners go on with further clicks:
// one at the last corner or at the first ends them, as do Return and whatever is done next. Backspace takes
// back the last corner, Escape gives them up.
std::unique_ptr<ReleasedPress> PressDrawingTool(Cell& cell, GraphicsBox const& graphic, Point point,
                                                GraphicsTool tool);
