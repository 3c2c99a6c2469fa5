// What boxes ask of the cell around them (Boxes/CellServices.h), and how they get the cells that stand among
// them.
#pragma once

// Once at start-up.
void ConnectBoxesToCells();
