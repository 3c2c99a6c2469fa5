// Moves an element of a graphic with the mouse: its coordinates change, as they are written.
#pragma once

#include "Graphics/Editing/GraphicsPress.h"

#include <memory>

class GraphEditBox;

// Null for an element whose place is not given by numbers alone.
std::unique_ptr<GraphicsPress> PressElement(GraphEditBox const& element);
