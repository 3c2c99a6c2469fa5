// What editing asks about the places around a selection, and copies of what is selected.
#pragma once

#include "Boxes/BoxSearch.h"
#include "Editing/Selection.h"

struct BrokenLine;

// The line of broken content that a place stands on. At the end of one that was broken for its width the side
// decides.
struct LineRange
{
    int start = 0, end = 0;           // without the line break at its end
    FixCoord baseline = 0;            // from that of the first line
    BrokenLine const* line = nullptr; // null where there are no lines
};
LineRange LineAtPlace(Box const& root, int place, Selection::SideOfLine side);
// The same for the lines of the box found, whether others lie within them or not.
LineRange LineHolding(FoundBox const& lines, int place, Selection::SideOfLine side);

// The token that stands exactly there, when it ends a line.
Box const* LineBreakTokenAt(Box const& root, int left, int right);

// The innermost box that is larger than the range.
FoundBox FindEnclosingBox(Box const& root, int left, int right);
// The end of the structure around the selection; -1 when there is none.
int EnclosingStructureEnd(Selection const& selection);

// The innermost cell content or graphic around the range.
FoundBox EnclosingCellOrGraphics(Box const& root, int left, int right);
// Whether the selection lies among typeset boxes or in a graphic.
BoxContext ContextOfSelectedBoxes(Selection const& selection);

// A copy of what is selected, without a parent; of several segments a row or a list of them. Null for a
// caret. Boxes that are selected in part are cut, or left out unless `splitsPartial` says so.
BoxSlot CopySelectedBoxes(Selection const& selection, bool splitsPartial = true);

// Copies of the whole content for a cell that is divided at the selection: what stands before it, what is
// selected, and what follows. All are null where it lies inside a structure or in locked content.
struct DividedBoxes
{
    BoxSlot before, selected, after;
};
DividedBoxes DivideAtSelection(Selection const& selection);
