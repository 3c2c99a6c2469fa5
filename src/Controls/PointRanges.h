// Points that controls show and change: {x, y}, one number for both, or a list of points; and the ranges that
// they have: {min, max}, {min, max, step}, of numbers or pairs, or one of these for each point.
#pragma once

#include "Controls/ControlBox.h"
#include "Controls/FineDragging.h"
#include "Options/OptionValue.h"

#include <array>

struct PointRange
{
    std::array<FloatIterator, 2> axes; // x, y

    // From 0 at the left and at the bottom; an axis may run backwards.
    FloatPoint fractions(FloatPoint point) const;
    FloatPoint at(FloatPoint fractions) const;
    // {x, y}; whole numbers where the range has whole numbers.
    ExprRef expression(FloatPoint point) const;
};

// Of the point with that number, from 1.
PointRange PointRangeFor(ExprObject const* ranges, int point);
// Whether the point has no range of its own.
bool IsRangeAutomatic(ExprObject const* ranges, int point);
// Several points, whatever they are.
bool HoldsManyPoints(ExprObject const* value);
// The lower ends of the range where there is none.
FloatPoint PointIn(ExprObject const* value, int point, PointRange const& range);

// A step from there to the side that the arrow key points to.
FloatPoint NextPoint(PointRange const& range, FloatPoint point, KeyAction key, ExprObject const* exclusions);

// A point that is dragged over an area: more slowly with Option held, and only to values that it may have.
class PointDrag
{
public:
    FloatPoint follow(ControlPoint const& at, Rect const& area, PointRange const& range, FloatPoint pointed,
                      FloatPoint present, ExprObject const* exclusions);

private:
    FineDragging across, up;
};
