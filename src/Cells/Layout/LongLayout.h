// A large cell that was never laid out would keep the user waiting. Whoever can show it later lays it out in
// one turn of the loop after the other; for everybody else LayoutCell does the rest at once.
#pragma once

class LayoutMoment;
struct Cell;

bool IsLayoutLong(Cell const& cell);
// As much as the moment allows, which first goes to reading it. True once the cell is valid.
bool LayoutCellWithin(LayoutMoment& moment, Cell& cell);
