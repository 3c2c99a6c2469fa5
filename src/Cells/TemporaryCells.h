// Cells that tell how far an evaluation is: they go with it, and no file holds them.
#pragma once

#include "Cells/CellRecord.h"

// For as long as this is there.
class TemporaryCell
{
public:
    explicit TemporaryCell(cellRecord& cell);
    ~TemporaryCell();
    TemporaryCell(TemporaryCell const&) = delete;
    TemporaryCell& operator=(TemporaryCell const&) = delete;

    LiveRef<cellRecord> const cell;

private:
    int const number;
};

bool IsTemporary(cellRecord const& cell);
