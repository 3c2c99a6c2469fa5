// What a clipboard holds as people see it, for programs that take pictures.
#pragma once

#include "Notebook/Clipboard/Clipboard.h"
#include "Resources/FileFormats.h"

// As PDF, SVG or PNG. One cell fills the picture with its content, several stand as in a notebook. Empty when
// it can't be drawn.
std::string DrawClipboard(Clipboard const& clipboard, FileFormat format);
// The same of what is in one cell, wherever that stands.
std::string DrawCellContent(cellRecord& cell, FileFormat format);
