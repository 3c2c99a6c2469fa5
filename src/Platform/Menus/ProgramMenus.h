// The menus of the program: their keys work in every window, whether it shows a menu bar or not.
#pragma once

#include "Platform/Menus/MacMenu.h"

#include <span>

class MacWindow;

void SetProgramMenus(std::span<const FERef<MacMenu>> menus);
// For a new window.
void AddMenuKeys(MacWindow& window);
