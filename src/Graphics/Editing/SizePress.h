// Makes a graphic larger or smaller by one of its handles.
#pragma once

#include "Editing/GraphicHandles.h"
#include "Graphics/Editing/GraphicsPress.h"
#include "Platform/Cursors.h"

#include <memory>

class GraphEditRootBox;

std::unique_ptr<GraphicsPress> PressHandle(GraphEditRootBox const& graphic, RectHandle handle);
MouseCursor CursorOfHandle(RectHandle handle);
