// Where the selection stands, for the menus and lists that open beside it. Both count as the window shows the
// notebook, larger or smaller.
#pragma once

#include "Foundation/Geometry.h"

#include <optional>

class Notebook;

// In the view that shows the cells; nothing when no content is selected, or no window shows it.
std::optional<Rect> SelectionInView(Notebook& notebook);
std::optional<Rect> SelectionOnDesktop(Notebook& notebook);
// In the window.
Point PlaceBelowSelection(Notebook& notebook);
