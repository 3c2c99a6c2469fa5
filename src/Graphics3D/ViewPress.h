// Turns, moves and enlarges what a graphic in space shows, as the mouse is dragged over it.
#pragma once

#include "Graphics/Editing/GraphicsPress.h"
#include "Platform/Cursors.h"

#include <memory>
#include <optional>

class Graphics3DBox;

enum class ViewMotion
{
    Rotate,
    Zoom,
    Pan,
    TurnLights
};
// By the keys that are down and the tool for graphics in space.
std::optional<ViewMotion> MotionOfView(unsigned modifiers);

std::unique_ptr<GraphicsPress> PressView(Graphics3DBox const& graphic, ViewMotion motion);
// As the mouse would from the middle of the picture, by so many tenths of it.
void TurnView(Graphics3DBox& graphic, Point tenths);
// For a press at that point, in the coordinates of the boxes' root.
MouseCursor CursorOverView(Graphics3DBox const& graphic, Point point, ViewMotion motion);
