// The right mouse button: the selection goes to the click unless it is there already, and a menu offers what
// can be done with it.
#pragma once

#include "Foundation/Geometry.h"

#include <string_view>

class DesktopEvent;
class DesktopWindow;
class Notebook;
class CellsView;

void OpenContextMenu(CellsView& view, Notebook& notebook, DesktopEvent const& event);
// The same by a key, below what is selected.
void OpenContextMenuAtSelection(Notebook& notebook);

// Shows the menu of that name at a point of the desktop. Set at start-up by whoever has the menus.
using ContextMenuFunction = void (*)(DesktopWindow* window, std::string_view place, Point point);
void SetContextMenus(ContextMenuFunction function);
