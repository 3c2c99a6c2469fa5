// The way from a cell to the graphics in it.
#pragma once

#include "Cells/ReleasedPress.h"
#include "Options/CommandTypes.h"
#include "Platform/Cursors.h"

#include <optional>

class Box;
class Notebook;
class Selection;
enum class TextResource : int;
struct Cell;

// What dragging the mouse from there moves in a graphic; null when nothing does. A click without a movement
// selects, as everywhere else.
std::unique_ptr<ContentPress> PressGraphic(Cell& cell, Point point, unsigned modifiers, int clickCount = 1);
// The cell with the graphic in which a drawing tool draws there: texts are a part of what it draws on. Null
// where none draws.
Cell* DrawnCellAt(Cell& outer, Point point);
// The cell with the selected elements of which a handle lies at that point; null when none does. At the edge
// of a graphic handles lie outside of the cell's content.
Cell* CellOfHandleAt(Cell const& outer, Point point);
bool IsGraphicAt(Cell& outer, Point point);
// What the user is told of a graphic or picture there on which the drawing tool that is chosen does not draw;
// none where it does.
TextResource ReasonNotToDrawAt(Cell& outer, Point point);
// Tells what that would be, in the boxes of one cell.
std::optional<MouseCursor> CursorInGraphic(Box& root, Point point, unsigned modifiers);

// Moves the selected element of a graphic by so many pixels, as the mouse would. False when the command is
// none of those that do, or no element is selected that can move.
bool NudgeElement(Box& root, Selection& selected, CommandOrOption command, int count);
// The same commands turn a graphic in space that is selected. A result stays one.
bool TurnSelectedView(Notebook& notebook, CommandOrOption command, int count);
