// The menu bar of the program's windows, from its text resource. The items of a menu are made anew each time
// it opens: what can't run now is disabled, what is on is marked, and changing lists are asked for.
#pragma once

#include "Platform/Menus/MacMenu.h"

#include <span>

class MacWindow;
struct MenuSpecification;

// Reads the menus again, for windows that are made afterwards. The next idle pass fills them.
void SetUpMenus();
std::span<const FERef<MacMenu>> MenuBarMenus();
// An idle task: other documents have other styles, and keys for them.
void RefreshMenus();

// What the menu shows in that window at the moment.
std::vector<MenuListItem> CurrentMenuItems(MenuSpecification const& menu, MacWindow* window);
