// Cells from their expressions: the one reader, for files, the clipboard, kernels and cells shown as text.
#pragma once

#include "Cells/Cell.h"
#include "Files/ReadResult.h"

class SYLink;
struct ParserOffsets;

// The next expression on a loopback link as a cell that stands in no list yet: a Cell, or anything else as
// the content of one. Null when there is nothing to read.
CellOwner ReadCellFromExpression(SYLink* link, Notebook& notebook);

// The content alone of a cell that nobody has read; none where it can't stand without the cell around it.
StoredRange StoredContentOf(Cell const& cell);
// Makes content out of the cell's stored text. One that does not parse shows its text and keeps it.
void LoadStoredCell(Cell& cell);
// A cell that shows the text itself, which is no expression.
void ShowAsText(Cell& cell, std::string_view text);
// Quotes the text from where it can't be read on.
ReadRemark CellSyntaxError(std::string_view text, ParserOffsets const& offsets);

// The kind of content, from the beginning of its text alone.
CellType CellTypeOfText(std::string_view content);
// Whether the cell was saved while it showed as its expression.
bool ShowsExpression(std::string_view content);
// What follows the content in a cell's text: the name of the style, and options.
void ReadCellOptions(Cell& cell, std::string_view text);
// Of arguments that do not parse together those that do: one that came to harm costs no other.
std::string ReadableArguments(std::string_view text);
