// Where things stand in a cell, and how much room they leave for the content (Cells/Layout/CellFrame.h).
#pragma once

#include "Cells/Layout/CellFrame.h"

struct Cell;
struct CellStyle;

// The whole cell, as wide as the notebook's place for cells.
Rect CellBounds(Cell const& cell);

CellSurroundings SurroundingsOf(Cell const& cell);

// What a cell has on each side of its content.
struct CellSides
{
    explicit CellSides(Cell const& cell) : CellSides(cell, SurroundingsOf(cell)) {}
    CellSides(Cell const& cell, CellSurroundings const& around);

    FixCoord indent = 0;   // what the groups around it take of the left margin
    Rect margins;          // with the label, the sign and the opener at the left
    FixCoord brackets = 0; // beyond the right margin
    FixCoord spare = 0;    // of that, what cells in more groups need
    Rect labels;           // at the frame
    Rect frame;            // only a side with a line has any, unless the cell has a background of its own
    Rect lines;            // of the frame

    Rect sum() const
    {
        return {margins.left + labels.left + frame.left, margins.top + labels.top + frame.top,
                margins.right + labels.right + frame.right, margins.bottom + labels.bottom + frame.bottom};
    }
};

// How wide lines may be.
FixCoord ComputeCellFormatWidth(Cell const& cell);
FixCoord ComputeCellFormatWidth(Cell const& cell, CellSides const& sides);
// From margin to margin, brackets included.
FixCoord CellPageWidth(Cell const& cell);
FixCoord PrintablePaperWidth(CellStyle const* notebookStyle);

// Once the cell's measures are known.
CellFrame PlaceInCell(Cell const& cell, CellSides const& sides);

// Whether only a strip of the cell shows.
bool CellIsClosed(Cell const& cell);
// Whether the cell heads a closed group and shows so.
bool CellShowsClosedGroup(Cell const& cell);
bool CellHasOwnBackground(Cell const& cell);
// At the window; on paper all cells do, or none.
bool CellShowsBracket(Cell const& cell);
// Whether a label is asked to stand on the line beside it.
bool IsCellAlignedAtBaseline(Cell const& cell);
