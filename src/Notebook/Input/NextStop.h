// Where Tab leads in a page: from one control to the next, through all cells, and to links where nobody
// edits.
#pragma once

class Notebook;

// The next behind what is selected, or the one before it; in palettes, which have no places between cells,
// from the last one to the first. False when there is none.
bool SelectNextStop(Notebook& notebook, bool isForward);
