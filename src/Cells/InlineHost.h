// What a cell inside of another one knows of its place there, and the small cells around a cell.
#pragma once

#include "Cells/CellRecord.h"
#include "Foundation/Transform2D.h"

#include <array>

class Box;

struct InlineHost
{
    sCellStyle* style = nullptr; // that it inherits: of the box or text around it
    int position = -1;           // of its middle character there; -1 while nobody has linked it
    Box* box = nullptr;          // that shows it, when boxes do
    NRect margins;               // around it, where a click still counts
    Transform2D transform;       // under which it was drawn last
    FixCoord formatWidth = UnboundedWidth;
};

struct AttachedCells
{
    enum Place
    {
        LeftLabel,
        RightLabel,
        BottomLabel,
        TopLabel,
        Dingbat,
        Count
    };
    std::array<CellHandle, Count> cells;
    // In the cell's coordinates.
    std::array<NRect, Count> rects = {};
};
