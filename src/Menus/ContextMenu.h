// The menus under the right mouse button.
#pragma once

#include "Foundation/Geometry.h"

#include <string_view>

class MacWindow;

// Runs what the user chooses. The place is the title of one of the menus: "Cell", "Bracket", "Graphics" or
// "Notebook"; the point is on the desktop.
void PopUpContextMenu(MacWindow* window, std::string_view place, NPoint point);
