// The style of a cell: its own options over the named style of the sheet, over the notebook's.
#pragma once

struct Cell;
struct CellStyle;

// The kernel for what has the style, interned: "Local", unless it names another one or "None".
char const* EvaluatorOf(CellStyle const* style);
// Whether the program's own calculator evaluates it, unless the user has put another kernel in its place: it
// is there at once, so that it may be started for small things too.
bool IsForCalculator(Cell const& cell);

// The options that the cell sets itself, and nothing else.
void SetOwnCellStyle(Cell& cell, CellStyle* style);
// Without the options that the other style sets.
CellStyle* CellStyleWithoutOptions(CellStyle* style, CellStyle const* removed);
// To all that is in the cell, which keeps its own options.
void ApplyStyleToContent(Cell& cell, CellStyle* options);
// What the other style sets neither the cell nor anything in it has any more.
void RemoveStylesFromCell(Cell& cell, CellStyle const* removed);
// Content that the style wants in another form becomes that (Cells/ConvertCell.h).
void SetCellStyleName(Cell& cell, char const* name);
