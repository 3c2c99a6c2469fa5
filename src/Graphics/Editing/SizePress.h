// Makes a graphic larger or smaller by one of its handles, or the margins around it.
#pragma once

#include "Editing/GraphicHandles.h"
#include "Graphics/Editing/GraphicsPress.h"
#include "Platform/Cursors.h"

#include <memory>

class GraphicRoot;

enum class SizeChange
{
    Picture, // it keeps its proportions, unless Shift stretches the plot
    Range,   // the plot keeps its scale, and shows more or less
    Margins  // with Shift those opposite alike
};
std::unique_ptr<GraphicsPress> PressHandle(GraphicRoot const& graphic, RectHandle handle, SizeChange change);
// By its frame: moves the picture within its margins.
std::unique_ptr<GraphicsPress> PressFrame(GraphicRoot const& graphic);
MouseCursor CursorOfHandle(RectHandle handle);
