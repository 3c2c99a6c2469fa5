// A cell by the way to it: the outermost one, and the places of those inside. For who comes back when Undo
// may have put another copy of the inner ones there.
#pragma once

#include "Cells/Cell.h"

#include <vector>

class CellPath
{
public:
    explicit CellPath(Cell& cell);

    // Null when no such cell stands there any more.
    Cell* find() const;
    // Of the outermost cell.
    int number() const { return outermostNumber; }

private:
    LiveRef<Cell> outermost;
    int outermostNumber = 0;
    std::vector<std::size_t> places;
};
