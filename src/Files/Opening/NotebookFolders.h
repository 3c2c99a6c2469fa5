// The notebooks in folders that an option names: palettes, style sheets.
#pragma once

#include "Options/CellStyle.h"
#include "Platform/Commands.h"

#include <string>
#include <vector>

// A submenu for each folder. An item calls the command with the notebook's name, seen from the option's
// folders, and is marked as the command says.
std::vector<MenuListItem> MenuOfNotebooks(StyleOption paths, CommandOrOption command, DesktopWindow* window);
// That name of a file; its path when it lies elsewhere.
std::string NameInPaths(std::string const& path, StyleOption paths);
