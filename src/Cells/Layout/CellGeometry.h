// Where things stand in a cell. Coordinates begin at its top left corner; the view adds place and scrolling.
//
// From outside in: the margins with the bracket at the right and the label at the left, the line above the
// content with label and tags, the labels of the frame, the frame, the content.
#pragma once

#include "Foundation/Geometry.h"

struct cellRecord;
struct sCellStyle;

// The whole cell, as wide as the notebook's place for cells.
NRect CellBounds(cellRecord const& cell);
// Without margins and brackets.
NRect CellInnerRect(cellRecord const& cell);
// Empty, and half way down, in a closed cell.
NRect CellContentBounds(cellRecord const& cell);
// The same with the frame and its margins.
NRect CellFrameRect(cellRecord const& cell);
// How wide lines may be.
FixCoord ComputeCellFormatWidth(cellRecord const& cell);
// From margin to margin, brackets included.
FixCoord CellPageWidth(cellRecord const& cell);
FixCoord PrintablePaperWidth(sCellStyle const* notebookStyle);

FixCoord CellTopInset(cellRecord const& cell);
FixCoord CellBottomInset(cellRecord const& cell);
FixCoord CellLeftIndent(cellRecord const& cell);
FixCoord CellBracketAreaWidth(cellRecord const& cell);
// All that stands to the right of the content.
FixCoord CellRightInset(cellRecord const& cell);
// Frame and margins of the frame on each side. Only a side with a line has any, unless the cell has a
// background of its own.
NRect CellFrameInsets(cellRecord const& cell);
// What the labels at the frame take of each side.
NRect CellFrameLabelInsets(cellRecord const& cell);

// The cell's own bracket; empty without one.
NRect CellBracketRect(cellRecord const& cell);
// Where the head of a closed group says how much it hides; empty for other cells.
NRect CellGroupIconRect(cellRecord const& cell);
// The line with label and tags; empty when there is none.
NRect CellLabelRect(cellRecord const& cell);

// Whether only a strip of the cell shows.
bool CellIsClosed(cellRecord const& cell);
// Whether the cell heads a closed group and shows so.
bool CellShowsClosedGroup(cellRecord const& cell);
bool CellHasOwnBackground(cellRecord const& cell);
// Whether a label is asked to stand on the line beside it.
bool CellBaselineIsBaseline(cellRecord const& cell);
