#pragma once

#include "Files/NotebookFile.h"

#include <string_view>

class ExprObject;
class Notebook;

// The notebook shows the program then, in cells: titles, text and code. The facts get where each stands, so
// that the program can be saved as it was.
void ReadPackageFile(Notebook& notebook, std::string_view text, FileFacts& facts);
// Blank lines between two cells, as the user's settings have it.
int BlankLinesBetweenCells(ExprObject const* setting);
