// Files that are no notebooks: a text or a program is shown as one cell, and saved as the text itself.
#pragma once

#include "Files/NotebookFile.h"
#include "Notebook/Notebook.h"

#include <string>
#include <string_view>

// By the name and the first line.
Notebook::FileKind FileKindOf(std::string_view path, std::string_view text);

TextBytes EncodingOfText(std::string_view text);
// The text as a notebook, in the form of notebook files.
std::string NotebookOfText(std::string_view text, TextBytes encoding, Notebook::FileKind kind);
// The texts of all cells. Characters that the encoding lacks turn it into UTF-8.
std::string TextOfNotebook(Notebook& notebook, TextBytes& encoding);
