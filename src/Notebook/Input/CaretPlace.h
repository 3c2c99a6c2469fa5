// Where the selection stands, for the menus and lists that open beside it. Both count as the window shows the
// notebook, larger or smaller.
#pragma once

#include "Foundation/Geometry.h"

#include <optional>

class Notebook;

// In the view that shows the cells; nothing when no content is selected, or no window shows it.
std::optional<NRect> SelectionInView(Notebook& notebook);
std::optional<NRect> SelectionOnDesktop(Notebook& notebook);
// In the window.
NPoint PlaceBelowSelection(Notebook& notebook);
