// The menus of the program, from their text resources. The items of a menu are made anew each time it opens:
// what can't run now is disabled, what is on is marked, and changing lists are asked for.
#pragma once

#include "Platform/Menus/DesktopMenu.h"

#include <functional>
#include <span>

class DesktopWindow;
struct MenuSpecification;

enum class MenuBarKind
{
    Main,    // the user may have it read from a file of his own (MenuConfigurationFile)
    Context, // under the right mouse button, a menu for each kind of place
    System   // stands before the main menus
};
// Reads them again, and has all windows show them. The next idle pass fills them.
void SetUpMenus();
// False, after a message, for what is no menu; the former one stays then. Null is the one of the resources.
bool ReplaceMenus(MenuBarKind kind, ExprObject const* specification);
std::span<const CountedRef<DesktopMenu>> MenuBarMenus();

// Items that kernels add to a changing list, behind its own. A kernel that was started anew adds them again:
// these take the place of the former ones.
void AddMenuItems(CommandOrOption list, std::span<const MenuSpecification> items);
// The user calls kernels otherwise, and their items go on to mean them.
void RenameKernelsInMenus(std::function<String(String const&)> const& nameNow);

// An idle task: other documents have other styles, and keys for them.
void RefreshMenus();

void InitMenus();
