// Pictures that will show when the user scrolls on.
#pragma once

struct Cell;

// Lays out and draws those below the cell while nothing else is to do, where the notebook wants it.
void PreparePicturesBelow(Cell const& last);
