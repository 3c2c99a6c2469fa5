// The lines of a grid: how thick they are, and how they meet.
//
// A line is drawn in runs of equal style. Where four runs meet, the thickest goes through, and of equally
// thick ones those that go on straight; the others end at its edge. Two that turn a corner together share it.
#pragma once

#include "Layout/Grids/GridBox.h"

#include <array>

class GridThickness
{
public:
    explicit GridThickness(bool isPointAligned) : isPointAligned(isPointAligned) {}

    // 0 without a style. Neighbours mostly have the same.
    FixCoord operator()(CellStyle const* style)
    {
        if (style != lastStyle) {
            lastStyle = style;
            lastThickness = measure(style);
        }
        return lastThickness;
    }
    // In the middle of the room that the whole line has.
    GridLine bandWithin(GridLine const& line, CellStyle const* style);

private:
    FixCoord measure(CellStyle const* style) const;

    bool const isPointAligned;
    CellStyle const* lastStyle = nullptr;
    FixCoord lastThickness = 0;
};

// Whether nobody sees where one ends and the other begins.
bool GridLineStylesLookAlike(CellStyle const* a, CellStyle const* b);
bool IsGridLineDashed(CellStyle const* style);

enum class GridDirection : std::uint8_t
{
    Left,
    Right,
    Up,
    Down
};

// The end of a run at a crossing: its corners from one side to the other, the upper or left one first,
// counted from the grid's origin.
using GridLineEnd = std::array<Point, 4>;
// Of the run that leaves the crossing in that direction.
GridLineEnd GridLineEndAt(GridBox const& grid, int rowLine, int columnLine, GridDirection run);
