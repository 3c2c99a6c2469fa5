// What other files hold, as cells: those of notebooks and texts, and a cell for each picture or rich text.
#pragma once

#include "Notebook/Clipboard/Clipboard.h"

#include <string>

// By its name.
bool HoldsCells(std::string_view path);
// In the order of the files. False, after a message, when there is nothing in any of them.
bool TakeCellsOfFiles(std::vector<std::string> const& paths, Clipboard& clipboard);
