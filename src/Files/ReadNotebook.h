// Notebooks from their files.
#pragma once

#include "Files/StoredText.h"

#include <string>

class Notebook;

// Fills an empty notebook; its cells stay ranges of the text. False when the text is no notebook.
bool ReadNotebookText(Notebook& notebook, FERef<StoredText> text);
// The same from a file, whose notebook it is from then on. False, after a message, when it can't be read.
bool ReadNoteFile(Notebook& notebook, std::string const& path);
