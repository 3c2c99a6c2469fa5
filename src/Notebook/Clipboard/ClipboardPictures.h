// What a clipboard holds as people see it, for programs that take pictures.
#pragma once

#include "Notebook/Clipboard/Clipboard.h"

#include <string_view>

// In the form of files that end so: ".pdf", ".svg" or ".png". One cell fills the picture with its content,
// several stand as in a notebook. Empty when it can't be drawn.
std::string DrawClipboard(Clipboard const& clipboard, std::string_view ending);
// The same of what is in one cell, wherever that stands.
std::string DrawCellContent(cellRecord& cell, std::string_view ending);
