// The menus of the program: their keys work in every window, whether it shows a menu bar or not.
#pragma once

#include "Platform/Menus/DesktopMenu.h"

#include <span>

class DesktopWindow;

void SetProgramMenus(std::span<const CountedRef<DesktopMenu>> menus);
// For a new window.
void AddMenuKeys(DesktopWindow& window);
