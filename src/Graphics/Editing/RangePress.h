// Moves the range of a plot under its picture, and makes it narrower or wider.
#pragma once

#include "Graphics/Editing/GraphicsPress.h"

#include <memory>

class GraphicsBox;

enum class RangeMotion
{
    Pan,
    Zoom // upward shows less, and larger, around the place of the click
};
std::unique_ptr<GraphicsPress> PressRange(GraphicsBox const& graphic, RangeMotion motion);
