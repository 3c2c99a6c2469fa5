// A line along which values are told: an axis, or a side of the frame. Its pieces are made as box
// expressions.
#pragma once

#include "Graphics/Decorations/AxisTicks.h"

class GraphicRoot;

class TickedLine
{
public:
    // It runs along that axis of the plot and stands at that place of the other one. Ticks grow from it to
    // greater values or, where it is the plot's upper or right end, to smaller ones.
    TickedLine(GraphicRoot const& graphic, int axis, double level, bool isAtEnd = false);

    PlotInterval const& interval() const;
    std::vector<Tick> automaticTicks() const;
    // {start, end}
    ExprRef ends() const;
    // Lists of them; null without any. Given labels stand upright where they would run into each other, of
    // automatic ones some are left out later.
    ExprRef marks(std::vector<Tick> const& ticks) const;
    ExprRef tickLabels(std::vector<Tick> const& ticks, bool areAutomatic) const;
    // Beside the middle, away from the plot. Turned, it reads upward.
    ExprRef label(ExprRef text, bool isTurned) const;

private:
    // For their labels beside each other.
    bool haveRoom(std::vector<Tick> const& ticks) const;
    ExprRef point(double place) const;
    // Away from it, positive inward: in points, or in parts of the plot's width.
    ExprRef pointBeside(double place, double points) const;
    ExprRef pointScaled(double place, double part) const;
    ExprRef mark(Tick const& tick) const;
    // Its near side stands there.
    ExprRef textAt(ExprRef text, ExprRef position, ExprRef size, bool isTurned = false) const;

    GraphicRoot const& graphic;
    int const axis;
    double const level;
    int const inward;
};
