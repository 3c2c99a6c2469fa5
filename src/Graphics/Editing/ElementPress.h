// Moves and stretches elements of a graphic with the mouse, or points of them: their coordinates change, as
// they are written.
#pragma once

#include "Graphics/Editing/GraphicsPress.h"
#include "Graphics/Editing/SelectedElements.h"

#include <memory>

// Null where no place is given by numbers. With Shift they move along the axes; a single point keeps to the
// lines to its neighbours.
std::unique_ptr<GraphicsPress> PressElements(std::vector<SelectedElement> const& elements);
// Whether their middle does.
bool LieInRegion(std::vector<SelectedElement> const& elements, Rect const& region);
// One movement brings them to the middle of the region, stretched by the factors, and smaller where they
// would not fit in. Without factors each direction fits in by itself.
std::unique_ptr<GraphicsPress> PressIntoRegion(std::vector<SelectedElement> const& elements,
                                               Rect const& region, std::optional<FloatPoint> const& stretch);
// It stays within the region, when there is one. Its place changes as how a graphic is seen does.
std::unique_ptr<GraphicsPress> PressLocator(GraphicElement& locator, std::optional<Rect> const& region);
// By a handle of the frame around them; with Shift they keep their proportions.
std::unique_ptr<GraphicsPress> PressElementHandle(std::vector<SelectedElement> const& elements,
                                                  Rect const& frame, RectHandle handle);
