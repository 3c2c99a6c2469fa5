// Moves an axis of a plot to another place; where the two cross, both.
#pragma once

#include "Foundation/Geometry.h"
#include "Graphics/Editing/GraphicsPress.h"

#include <memory>

class GraphicsBox;

struct AxesAtPoint
{
    bool across = false, up = false; // the horizontal one, the vertical one

    explicit operator bool() const { return across || up; }
};
// In the coordinates of the boxes' root.
AxesAtPoint AxesAt(GraphicsBox const& graphic, Point point);

std::unique_ptr<GraphicsPress> PressAxes(GraphicsBox const& graphic, AxesAtPoint axes);
