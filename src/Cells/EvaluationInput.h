// What goes from a cell to a kernel.
#pragma once

#include "Boxes/BoxSlot.h"
#include "Expressions/ExprObject.h"

class SYLink;
struct Cell;
struct NotebookSelection;

// Whether it is evaluated. What a definition of a style says of that holds for the cells of the style.
bool IsInput(Cell const& cell);
// The boxes that the selection in the cell means: all of them, copies of what is selected in their form, or
// empty content without a selection. Null for a cell without boxes.
BoxSlot CellEvaluationInput(Cell& cell);
// Whether the operators beside what is selected in a cell leave it whole: b + c is no part of a - b + c.
bool SelectionIsPartOfFormula(NotebookSelection& selection);
// Line ends and blanks at the edges of what is selected belong to what stands around it: they are selected
// no more.
void LeaveLineEnds(NotebookSelection& selection);
// Whether its value can take its place.
bool SelectionHasOneValue(NotebookSelection& selection);
// What a formula of the cell holds, as the kernel reads it: f(x) is a call in those that are set as in books,
// and code calls f[x].
BoxSlot CodeOfFormula(Cell& cell, BoxSlot boxes);
// The boxes as an expression for evaluation, then the name of their form. Null is an empty input.
void SendBoxesToKernel(Box const* box, SYLink* link, bool withObjectNumbers = false);
void SendCellToKernel(Cell& cell, SYLink* link, bool withObjectNumbers = false);
// The kernel's answer as the cell shows formulas, with calls as f(x) again.
ExprRef ResultAsIn(Cell& cell, ExprObject const* result);
