// The kinds of content: a row for each type of cell. A type without a class keeps its expression, shows it as
// text and writes it back.
#pragma once

#include "Cells/CellContent.h"

struct CellKind
{
    CellType type;
    // Reads the content's expression from the link; null when it holds none of this kind.
    std::unique_ptr<CellContent> (*read)(Cell& cell, SYLink* link);
    std::unique_ptr<CellContent> (*makeEmpty)(Cell& cell);
};

CellKind const& KindOfCellType(CellType type);
