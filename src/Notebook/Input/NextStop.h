// Where Tab leads in a page: from one control to the next, through all cells, and to links where nobody
// edits.
#pragma once

class Notebook;

// The next behind what is selected, or the one before it. False when there is none.
bool SelectNextStop(Notebook& notebook, bool isForward);
