// What editing commands do to the selection of a typeset cell, and the table that finds it by command.
//
// An action gets the selection and a count, and answers how many repetitions it has performed: 0 when the
// command is not its business here, so that the notebook can take it, and the count when nothing is selected.
// Whoever runs actions records undo around them.
#pragma once

#include "Boxes/BoxSlot.h"
#include "Editing/Undo.h"
#include "Options/CommandTypes.h"

#include <string_view>

class Selection;

struct CellStyle;

using EditingAction = int (*)(Selection& selection, int count);

// Null for a command that no action is bound to.
EditingAction FindEditingAction(CommandOrOption command);

bool IsMovementCommand(CommandOrOption command);
bool IsSelectionCommand(CommandOrOption command);
// Puts what is selected into a formula's structure, a grid or brackets.
bool MakesStructure(CommandOrOption command);
// Of which run the command is.
UndoType UndoTypeOf(CommandOrOption command);

// What typed characters become, and these in the place of the selection.
BoxSlot TypedBoxes(std::u16string_view text, CellStyle* style = nullptr);
// Raised digits become powers, unless what stands there is no formula.
int InsertText(Selection& selection, std::u16string_view text, bool isFormula = true);
// Of a formula that is read and not calculated.
bool IsInEmptyScript(Selection& selection);

// Rows and columns of grids. Keys lead from item to item; places to fill in the present one come first.
int MoveToGridItem(Selection& selection, bool isForward);
// Below the one with the selection, which goes to its first item. 0 outside of grids.
int AddGridRow(Selection& selection);
int NewColumn(Selection& selection, int count);
// From the item that is selected on, with more rows and columns where it takes them. False elsewhere.
bool FillGridItems(Selection& selection, std::vector<std::vector<BoxSlot>> rows);
int NewRow(Selection& selection, int count);
// Of what the caret gives to a new grid when a bracket in front of the whole tree holds it; -1 where that
// does not reach back to there.
int EndOfOpenEntry(Selection const& selection);
int MakeSelectionSpanning(Selection& selection, int count);
int MakeSelectionNotSpan(Selection& selection, int count);
