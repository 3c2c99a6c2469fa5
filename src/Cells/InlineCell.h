// Cells inside of the content of others: how boxes and texts hold them, and how the selection gets into them
// and out again.
#pragma once

#include "Boxes/EmbeddedCell.h"
#include "Cells/Cell.h"
#include "Foundation/Transform2D.h"
#include "Options/CommandTypes.h"

class ContentPress;

// For a CellBox or an object of a text, which owns the cell from now on.
std::unique_ptr<EmbeddedCell> MakeEmbeddedCell(CellOwner cell);

// From the coordinates of an inline cell to those of the cell around it.
Transform2D PlaceInParentCell(Cell const& cell);
Rect RectInOutermostCell(Cell const& cell, Rect rect);
// Of a box in the formula that the cell holds.
Rect AreaInOutermostCell(Cell const& cell, Box const& box);
Point PointFromOutermostCell(Cell const& cell, Point point);
// Whether an inline cell covers what is below it, and not only repeats the page or its surroundings.
bool HasOwnGround(Cell const& cell, TypedColor const& background);
// The innermost cell at a point of this one, which may be the cell itself.
Cell& InnermostCellAt(Cell& cell, Point point);
// The same for who only points: also among the labels at the frame, which take no caret.
Cell& PointedCellAt(Cell& cell, Point point);

// Whether a selection in an inline cell that is extended to a point of the outermost one goes on in the text
// around, with the inline cell as a whole. Around a text in a graphic there is nothing to select.
bool LeavesInlineCell(Notebook const& notebook, Point point);

// The button went down at that point of a cell's content: the selection goes there, into the innermost cell.
// What is dragged later is counted in the same cell.
std::unique_ptr<ContentPress> PressInContent(Notebook& notebook, Cell& cell, Point point, int clickCount,
                                             bool isExtending);

// When the content's selection has come to an inline cell, it goes on inside. False when it has not.
bool EnterInlineCell(Notebook& notebook);
// The same, and where a whole item of a table is selected that a cell fills, all of the cell's content is
// then.
void EnterSelectedItem(Notebook& notebook);
// What a command means that leads out of the selected inline cell: the selection comes to stand beside it or
// around it, or the cell is deleted. False for a command that does not.
bool LeaveInlineCell(Notebook& notebook, CommandOrOption command);
// Tab leads from a text that is an item of a table to the next one, behind the last to a new row, and with
// Shift back. False elsewhere.
bool LeadTextToNextItem(Notebook& notebook, CommandOrOption command);
