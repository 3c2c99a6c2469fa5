// The style of a cell: its own options over the named style of the sheet, over the notebook's.
#pragma once

struct cellRecord;
struct sCellStyle;

// The kernel for what has the style, interned: "Local", unless it names another one or "None".
char const* EvaluatorOf(sCellStyle const* style);
// Whether the program's own calculator evaluates it, unless the user has put another kernel in its place: it
// is there at once, so that it may be started for small things too.
bool IsForCalculator(cellRecord const& cell);

// The options that the cell sets itself, and nothing else.
void SetOwnCellStyle(cellRecord& cell, sCellStyle* style);
// Without the options that the other style sets.
sCellStyle* CellStyleWithoutOptions(sCellStyle* style, sCellStyle const* removed);
// To all that is in the cell, which keeps its own options.
void ApplyStyleToContent(cellRecord& cell, sCellStyle* options);
// What the other style sets neither the cell nor anything in it has any more.
void RemoveStylesFromCell(cellRecord& cell, sCellStyle const* removed);
// Content that the style wants in another form becomes that (Cells/ConvertCell.h).
void SetCellStyleName(cellRecord& cell, char const* name);
