// Work with one cell's content: loads it, makes the cell the current environment, and is a walk in which
// nothing runs a loop.
#pragma once

#include "Foundation/NoLoopScope.h"
#include "Options/Place.h"

class CellContent;
struct Cell;

class CellScope
{
public:
    explicit CellScope(Cell& cell);

    // The text form if the cell is shown as text, else the content of its kind. There is always one: a cell
    // that can't be read shows its text.
    CellContent& shown() const;
    // Whatever is shown. Null when only the text form exists and does not hold such a cell.
    CellContent* native() const;

private:
    Cell& cell;
    NoLoopScope walk;
    PlaceScope place;
};
