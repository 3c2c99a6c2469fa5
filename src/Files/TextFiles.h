// Texts are shown in cells, and saved as the text itself.
#pragma once

#include "Files/NotebookFile.h"
#include "Notebook/Notebook.h"

#include <string>
#include <string_view>

// The notebook holds the text then, and nothing else: in one cell, or a paragraph in each, as the user's
// settings for texts say. The facts get what saving it again has to know.
void ReadTextIntoNotebook(Notebook& notebook, std::string_view text, FileFacts& facts);
// The texts of all cells. Characters that the encoding lacks turn it into UTF-8.
std::string TextOfNotebook(Notebook& notebook, FileFacts& facts);
// Whether that is all there is: no formulas, pictures or looks.
bool IsAllText(Notebook& notebook);
