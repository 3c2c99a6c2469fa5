// Which part of a cell, and of what stands around it, lies under the mouse.
#pragma once

#include "Foundation/Geometry.h"

struct Cell;

enum class HitPart
{
    Content,
    Bracket, // the cell's own, or with a level that of a group around it
    GroupOpener,
    GapBelow,
    GapAbove,
    Label,      // at the left
    HeaderLine, // above the content, with the label or the tags
    ErrorIcon,
    SizeHandle // at the bottom of the bracket of a cell with a size of its own
};

struct CellHit
{
    HitPart part = HitPart::Content;
    int level = 0;
};
// In the cell's coordinates.
CellHit CellHitPart(Cell const& cell, Point point);
