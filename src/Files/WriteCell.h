// Cells and notebooks as expressions: the one writer, for files, the clipboard, kernels and cells shown as
// text.
#pragma once

#include "Files/PutFileOptions.h"

#include <string>

class Notebook;
struct cellRecord;
struct sNoteStreamOrSYLink;

void WriteCell(cellRecord& cell, sNoteStreamOrSYLink& target, PutFileOptions const& options);
std::string WriteCellText(cellRecord& cell, PutFileOptions const& options = {});

// The whole notebook as the text of a file.
std::string WriteNotebookText(Notebook& notebook, PutFileOptions const& options = {});
// Puts that in the place of the file. On failure, which is reported, file and notebook stay as they were.
bool SaveNotebookToPath(Notebook& notebook, std::string const& path);
