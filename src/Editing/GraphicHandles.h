// The eight handles by which a selected graphic is made larger or smaller.
#pragma once

#include "Foundation/Geometry.h"

#include <optional>

class Box;
class Graphics;
class Selection;

// Null unless one graphic is selected whole.
Box* SelectedGraphic(Selection const& selection);
// Where it is, in the coordinates of the boxes' root.
Rect RectOfBox(Box const& box);

// -1, 0 or 1 along each axis, y down.
constexpr Point SideOfHandle(RectHandle handle)
{
    return RectHandlePoint({-1, -1, 1, 1}, int(handle));
}
std::optional<RectHandle> HandleAt(Rect const& rect, Point point);
void PaintHandles(Graphics& graphics, Rect const& rect);
