// How the selection gets out of graphics, by Escape, and into the texts in them.
#pragma once

class Notebook;
struct Cell;

// The selection goes from the element to the graphic, and from there behind it; a drawing tool is put away
// first. False where neither is selected.
bool LeaveGraphic(Notebook& notebook);
// Whether the cell is all that an element of a graphic shows: nothing can be written beside it.
bool IsTextOfElement(Cell const& cell);
// From the caret in a text of a graphic to the text as an element, which goes when nothing is written there.
bool LeaveTextInGraphic(Notebook& notebook);
// From a selected element into the cell that it shows, where all is selected. False where it shows none.
bool SelectTextOfElement(Notebook& notebook);
