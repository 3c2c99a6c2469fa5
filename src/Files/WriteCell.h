// Cells and notebooks as expressions: the one writer, for files, the clipboard, kernels and cells shown as
// text.
#pragma once

#include "Files/PutFileOptions.h"

#include <functional>
#include <string>
#include <string_view>

class Notebook;
struct cellRecord;
struct sNoteStream;
struct sNoteStreamOrSYLink;

// What is written to the stream, as text.
std::string WriteToText(PutFileOptions const& options, std::function<void(sNoteStream*)> const& write);

// The cell as it stands in its file, when it can be copied from there; else empty.
std::string_view CopiedCellText(cellRecord const& cell, PutFileOptions const& options);
void WriteCell(cellRecord& cell, sNoteStreamOrSYLink& target, PutFileOptions const& options);
// What no style has: the label, and what finds the cell, its tags and number.
void WriteCellLabel(cellRecord const& cell, sNoteStream* stream, bool& needComma);
void WriteCellNames(cellRecord const& cell, sNoteStream* stream, bool& needComma);
std::string WriteCellText(cellRecord& cell, PutFileOptions const& options = {});
// It counts as untouched from then on, and files get that text until it changes.
void StoreCellText(cellRecord& cell, bool forFileCache = true);
// In an idle pass, so that saving is quick. One that nobody has read is left so. False for a cell without
// such a text: bitmaps have theirs, and what plots and live parts show changes by itself.
bool StoreChangedCell(cellRecord& cell);

// The whole notebook as the text of a file.
std::string WriteNotebookText(Notebook& notebook, PutFileOptions const& options = {});
