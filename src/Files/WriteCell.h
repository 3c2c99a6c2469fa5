// Cells and notebooks as expressions: the one writer, for files, the clipboard, kernels and cells shown as
// text.
#pragma once

#include "Files/WritingOptions.h"

#include <functional>
#include <string>
#include <string_view>

class Notebook;
struct Cell;
struct TextStream;
struct StreamOrLink;

// What is written to the stream, as text.
std::string WriteToText(WritingOptions const& options, std::function<void(TextStream*)> const& write);

// The cell as it stands in its file, when it can be copied from there; else empty.
std::string_view CopiedCellText(Cell const& cell, WritingOptions const& options);
void WriteCell(Cell& cell, StreamOrLink& target, WritingOptions const& options);
// What no style has: the label, and what finds the cell, its tags and number.
void WriteCellLabel(Cell const& cell, TextStream* stream, bool& needComma);
void WriteCellNames(Cell const& cell, TextStream* stream, bool& needComma);
std::string WriteCellText(Cell& cell, WritingOptions const& options = {});
// It counts as untouched from then on, and files get that text until it changes.
void StoreCellText(Cell& cell, bool forFileOutlineCache = true);
// In an idle pass, so that saving is quick. One that nobody has read is left so. False for a cell without
// such a text: bitmaps have theirs, and what plots and live parts show changes by itself.
bool StoreChangedCell(Cell& cell);

// The whole notebook as the text of a file.
std::string WriteNotebookText(Notebook& notebook, WritingOptions const& options = {});
