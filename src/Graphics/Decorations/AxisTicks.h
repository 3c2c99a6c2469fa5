// The values that are told along an axis, and how they are read from options.
#pragma once

#include "Expressions/ExprObject.h"
#include "Graphics/Ranges/PlotRange.h"

#include <limits>
#include <optional>
#include <vector>

struct Tick
{
    double place = 0;
    ExprRef label; // null without
    bool isMajor = true;
    // How long the mark is: usually as long as fits the plot, else these parts of its width.
    bool hasOwnLength = false;
    double inward = 0, outward = 0;
    ExprRef directives; // null without
};

// The most that automatic ticks and grid lines come to, without the smaller ones between.
constexpr int MostMajorTicks = 8;

// Tells which of the given number of marks along a range are drawn: of a crowd, those that cover no earlier
// one.
class MarkSieve
{
public:
    MarkSieve(PlotInterval const& range, int markCount);
    bool lets(double place);

private:
    PlotInterval range;
    std::vector<bool> taken; // empty without a crowd
};

// On a line of so many points. Smaller ticks stay away where they would run together.
std::vector<Tick> AutomaticTicks(PlotInterval const& range, int mostMajor = MostMajorTicks,
                                 double room = std::numeric_limits<double>::infinity());

// Those of a list that lie in the range: values, alone or as {value, label, length, directives}. One that is
// wrong is left out; an element that cannot be a tick at all makes the list invalid.
std::vector<Tick> ReadTicks(ExprObject const* list, PlotInterval const& range);

// About how wide a label will be, in points.
double ExpectedWidth(ExprObject const& label);
// The size of an inset for it: one that is longer than the plot is broken into lines.
ExprRef SizeWithin(double plotLength, ExprObject const& label);

// What an option for all axes says of one. A value that is no list is for all, if it is None; else they have
// automatic ticks.
ExprObject const* TicksOfAxis(ExprObject const* setting, int axis);
// A single label is that of the last axis, which is upright.
ExprObject const* LabelOfAxis(ExprObject const* setting, int axis, int axisCount);
