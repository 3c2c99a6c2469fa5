#include "Layout/Grids/GridLines.h"

#include "Boxes/BoxStyles.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>

namespace {

constexpr GridDirection opposite(GridDirection direction)
{
    return GridDirection(int(direction) ^ 1);
}
constexpr bool isHorizontal(GridDirection direction)
{
    return direction == GridDirection::Left || direction == GridDirection::Right;
}
// The directions across, upper or left one first.
constexpr std::array<GridDirection, 2> sidesOf(GridDirection direction)
{
    using enum GridDirection;
    return isHorizontal(direction) ? std::array{Up, Down} : std::array{Left, Right};
}

// What leaves a crossing in one direction.
struct Segment
{
    CellStyle const* style = nullptr;
    FixCoord thickness = 0;
    GridLine band; // across its direction
};

// Which of the lines go on through the crossing: one, and the one that it goes on into, if any.
struct Through
{
    GridDirection first = GridDirection::Left;
    std::optional<GridDirection> second; // none: it passes between two equal sides
};

class Crossing
{
public:
    Crossing(GridBox const& grid, int rowLine, int columnLine) : isPointAligned(grid.isPointAligned())
    {
        GridThickness thicknessOf(isPointAligned);
        const auto set = [&](GridDirection direction, CellStyle const* style, GridLine const& line) {
            at(direction) = {style, thicknessOf(style), thicknessOf.bandWithin(line, style)};
        };
        GridLook const& look = grid.look();
        GridLine const &row = grid.rowLine(rowLine), &column = grid.columnLine(columnLine);
        set(GridDirection::Left, look.rowLineStyle(rowLine, columnLine - 1), row);
        set(GridDirection::Right, look.rowLineStyle(rowLine, columnLine), row);
        set(GridDirection::Up, look.columnLineStyle(rowLine - 1, columnLine), column);
        set(GridDirection::Down, look.columnLineStyle(rowLine, columnLine), column);
    }

    GridLineEnd endOf(GridDirection run) const;

private:
    enum class Shape
    {
        Through,       // over the whole crossing
        Stop,          // flat at the near edge
        StopAsPartner, // the same, as wide as the line that it goes on into
        Edge,          // at the near edge of each side
        Middle,        // both lines come to the middle
        Bevel          // shares a corner with one side
    };

    Segment& at(GridDirection direction) { return segments[std::size_t(direction)]; }
    Segment const& at(GridDirection direction) const { return segments[std::size_t(direction)]; }
    bool areSame(GridDirection a, GridDirection b) const
    {
        return at(a).style == at(b).style && at(a).thickness == at(b).thickness;
    }

    GridDirection thickest() const;
    std::optional<GridDirection> partnerOf(GridDirection first) const;
    Through findThrough(GridDirection run) const;
    Shape shapeOf(GridDirection run, Through const& through, GridDirection& corner) const;
    bool isBevelled(GridDirection run, GridDirection side) const;
    FixCoord middle(FixCoord a, FixCoord b) const
    {
        return isPointAligned ? RoundToPoint((a + b) / 2) : (a + b) / 2;
    }

    bool const isPointAligned;
    std::array<Segment, 4> segments;
};

GridDirection Crossing::thickest() const
{
    using enum GridDirection;
    GridDirection best = Left;
    FixCoord most = 0;
    for (const GridDirection direction : {Right, Up, Down, Left}) {
        if (at(direction).thickness > most) {
            best = direction;
            most = at(direction).thickness;
        }
    }
    return best;
}

// Straight on if it can, else around a corner, else between two sides that are one line. Nothing stands for
// the last.
std::optional<GridDirection> Crossing::partnerOf(GridDirection first) const
{
    const auto [left, right] = sidesOf(first);
    const GridDirection ahead = opposite(first);
    if (areSame(first, ahead))
        return ahead;
    if (areSame(left, right))
        return std::nullopt;
    for (const GridDirection side : {right, left})
        if (areSame(first, side))
            return side;
    if (at(first).thickness == at(ahead).thickness)
        return ahead;

    using enum GridDirection;
    GridDirection next = first;
    FixCoord most = 0;
    for (const GridDirection other : {Left, Right, Up, Down}) {
        if (other != first && at(other).thickness > most) {
            next = other;
            most = at(other).thickness;
        }
    }
    const bool isPair = next != first && at(next).thickness == at(opposite(next)).thickness;
    return isPair ? std::nullopt : std::optional(next);
}

Through Crossing::findThrough(GridDirection run) const
{
    Through through;
    through.first = thickest();
    const FixCoord most = at(through.first).thickness;
    through.second = partnerOf(through.first);
    if (!through.second && at(run).thickness == most) {
        through.first = run;
        if (at(opposite(run)).thickness == most)
            through.second = opposite(run);
    }
    return through;
}

Crossing::Shape Crossing::shapeOf(GridDirection run, Through const& through, GridDirection& corner) const
{
    const auto [first, second] = through;
    if (first == run) {
        if (!second)
            return Shape::Edge;
        corner = *second;
        return corner == run ? Shape::Through : corner == opposite(run) ? Shape::Middle : Shape::Bevel;
    }
    if (first == opposite(run))
        return second == run ? Shape::Middle : second == first ? Shape::StopAsPartner : Shape::Stop;
    corner = first;
    return !second                     ? Shape::Middle
           : second == run             ? Shape::Bevel
           : second == opposite(first) ? Shape::Edge
                                       : Shape::Stop;
}

// Rows are drawn first, so they fill a corner that columns then share.
bool Crossing::isBevelled(GridDirection run, GridDirection side) const
{
    if (GridLineStylesLookAlike(at(run).style, at(side).style))
        return false;
    return !isHorizontal(run) || !at(side).style || at(side).style->font->opacity < 1;
}

GridLineEnd Crossing::endOf(GridDirection run) const
{
    // Seen along the run: its own band and that of what lies ahead, and how far each side reaches from its
    // near edge to its far one.
    const auto [left, right] = sidesOf(run);
    const bool growsAway = run == GridDirection::Left || run == GridDirection::Up;
    const GridLine own = at(run).band, ahead = at(opposite(run)).band;
    const auto nearOf = [&](GridLine const& side) { return growsAway ? side.start : side.end; };
    const auto farOf = [&](GridLine const& side) { return growsAway ? side.end : side.start; };
    const GridLine leftBand = at(left).band, rightBand = at(right).band;
    const FixCoord nearLeft = nearOf(leftBand), nearRight = nearOf(rightBand);
    const FixCoord farLeft = farOf(leftBand), farRight = farOf(rightBand);
    const auto [least, most] = std::minmax({nearLeft, nearRight, farLeft, farRight});

    struct Corner
    {
        FixCoord across, along;
    };
    std::array<Corner, 4> end = {
        {{own.start, nearLeft}, {own.start, nearLeft}, {own.end, nearRight}, {own.end, nearRight}}};
    GridDirection corner = run;
    Shape shape = shapeOf(run, findThrough(run), corner);
    if (shape == Shape::Bevel && !isBevelled(run, corner))
        shape = isHorizontal(run) ? Shape::Through : Shape::Stop;
    const FixCoord stop = growsAway ? std::min(nearLeft, nearRight) : std::max(nearLeft, nearRight);
    switch (shape) {
    case Shape::Through:
        for (Corner& each : end)
            each.along = growsAway ? most : least;
        break;
    case Shape::Stop:
        for (Corner& each : end)
            each.along = stop;
        break;
    case Shape::StopAsPartner:
        end = {{{ahead.start, stop}, {ahead.start, stop}, {ahead.end, stop}, {ahead.end, stop}}};
        break;
    case Shape::Edge:
        break;
    case Shape::Middle:
        end[1] = {middle(own.start, ahead.start), middle(nearLeft, farLeft)};
        end[2] = {middle(own.end, ahead.end), middle(nearRight, farRight)};
        break;
    case Shape::Bevel:
        if (corner == left)
            end[2].along = end[3].along = farLeft;
        else
            end[0].along = end[1].along = farRight;
        break;
    }

    GridLineEnd points;
    for (std::size_t i = 0; i < end.size(); ++i)
        points[i] =
            isHorizontal(run) ? Point{end[i].along, end[i].across} : Point{end[i].across, end[i].along};
    return points;
}

}

FixCoord GridThickness::measure(CellStyle const* style) const
{
    if (!style)
        return 0;
    const FixCoord thickness = PointsToFixCoord(GraphicsStyleLength(style, StyleOption::Thickness));
    if (!isPointAligned)
        return thickness;
    return thickness > 0 ? std::max(RoundToPoint(thickness), FixCoordsPerPoint) : 0;
}

GridLine GridThickness::bandWithin(GridLine const& line, CellStyle const* style)
{
    const FixCoord thickness = (*this)(style);
    FixCoord start = (line.start + line.end) / 2 - thickness / 2, end = start + thickness;
    if (isPointAligned) {
        start = FloorToPoint(start);
        end = FloorToPoint(end);
    }
    return {std::max(start, line.start), std::min(end, line.end)};
}

bool IsGridLineDashed(CellStyle const* style)
{
    return !GetCellStyleExpr(style, StyleOption::Dashing)->isListOf(0);
}

bool GridLineStylesLookAlike(CellStyle const* a, CellStyle const* b)
{
    if (a == b)
        return !a || !IsGridLineDashed(a);
    if (!a || !b || IsGridLineDashed(a) || IsGridLineDashed(b))
        return false;
    return a->font->color == b->font->color && a->font->opacity == b->font->opacity;
}

GridLineEnd GridLineEndAt(GridBox const& grid, int rowLine, int columnLine, GridDirection run)
{
    return Crossing(grid, rowLine, columnLine).endOf(run);
}
