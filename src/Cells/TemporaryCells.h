// Cells that tell how far an evaluation is: they go with it, and no file holds them.
#pragma once

#include "Cells/Cell.h"

// For as long as this is there.
class TemporaryCell
{
public:
    explicit TemporaryCell(Cell& cell);
    ~TemporaryCell();
    TemporaryCell(TemporaryCell const&) = delete;
    TemporaryCell& operator=(TemporaryCell const&) = delete;

    LiveRef<Cell> const cell;

private:
    int const number;
};

bool IsTemporary(Cell const& cell);
