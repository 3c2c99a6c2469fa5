// Places for the windows of notebooks: stacked so that each title can be seen, or side by side.
#pragma once

#include "Foundation/Geometry.h"

#include <vector>

// With their frames, on this area, from the front window to the last.
std::vector<NRect> StackedPlaces(int count, NRect const& area);
// In rows, of which a wide arrangement has more.
std::vector<NRect> TiledPlaces(int count, NRect const& area, bool isWide);

void InitWindowCommands();
