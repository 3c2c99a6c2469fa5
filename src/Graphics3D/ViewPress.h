// Turns, moves and enlarges what a graphic in space shows, as the mouse is dragged over it.
#pragma once

#include "Graphics/Editing/GraphicsPress.h"
#include "Platform/Cursors.h"

#include <memory>

class Graphics3DBox;

enum class ViewMotion
{
    Rotate,
    Zoom,
    Pan
};

std::unique_ptr<GraphicsPress> PressView(Graphics3DBox const& graphic, ViewMotion motion);
// For a press at that point, in the coordinates of the boxes' root.
MouseCursor CursorOverView(Graphics3DBox const& graphic, NPoint point, ViewMotion motion);
