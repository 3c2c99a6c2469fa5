// Places for the windows of notebooks: stacked so that each title can be seen, or side by side.
#pragma once

#include "Foundation/Geometry.h"

#include <vector>

// With their frames, on this area, from the front window to the last.
std::vector<Rect> StackedPlaces(int count, Rect const& area);
// In rows, of which a wide arrangement has more.
std::vector<Rect> TiledPlaces(int count, Rect const& area, bool isWide);

void InitWindowCommands();
