// Where things stand in a cell, and how much room they leave for the content (Cells/Layout/CellFrame.h).
#pragma once

#include "Cells/Layout/CellFrame.h"

struct cellRecord;
struct sCellStyle;

// The whole cell, as wide as the notebook's place for cells.
NRect CellBounds(cellRecord const& cell);

CellSurroundings SurroundingsOf(cellRecord const& cell);

// What a cell has on each side of its content.
struct CellSides
{
    explicit CellSides(cellRecord const& cell) : CellSides(cell, SurroundingsOf(cell)) {}
    CellSides(cellRecord const& cell, CellSurroundings const& around);

    FixCoord indent = 0;   // what the groups around it take of the left margin
    NRect margins;         // with the label, the sign and the opener at the left
    FixCoord brackets = 0; // beyond the right margin
    FixCoord spare = 0;    // of that, what cells in more groups need
    NRect labels;          // at the frame
    NRect frame;           // only a side with a line has any, unless the cell has a background of its own
    NRect lines;           // of the frame

    NRect sum() const
    {
        return {margins.left + labels.left + frame.left, margins.top + labels.top + frame.top,
                margins.right + labels.right + frame.right, margins.bottom + labels.bottom + frame.bottom};
    }
};

// How wide lines may be.
FixCoord ComputeCellFormatWidth(cellRecord const& cell);
FixCoord ComputeCellFormatWidth(cellRecord const& cell, CellSides const& sides);
// From margin to margin, brackets included.
FixCoord CellPageWidth(cellRecord const& cell);
FixCoord PrintablePaperWidth(sCellStyle const* notebookStyle);

// Once the cell's measures are known.
CellFrame PlaceInCell(cellRecord const& cell, CellSides const& sides);

// Whether only a strip of the cell shows.
bool CellIsClosed(cellRecord const& cell);
// Whether the cell heads a closed group and shows so.
bool CellShowsClosedGroup(cellRecord const& cell);
bool CellHasOwnBackground(cellRecord const& cell);
// At the window; on paper all cells do, or none.
bool CellShowsBracket(cellRecord const& cell);
// Whether a label is asked to stand on the line beside it.
bool CellBaselineIsBaseline(cellRecord const& cell);
