// What stands on arrows, as the directive Arrowheads tells it, and where.
#pragma once

#include "Expressions/ExprObject.h"
#include "Foundation/Transform2D.h"
#include "Options/OptionValue.h"

#include <span>
#include <vector>

struct Arrowhead
{
    LengthValue length; // a negative one points back
    double position = 1;
    // The line ends within the head, at this part of its length.
    double inset = 0;
    ExprRef graphic; // in place of the usual one
};
// Numbers and names, alone or as {size, position, graphic}. What is wrong is reported and has its usual
// value.
std::vector<Arrowhead> ReadArrowheads(ExprObject const* option);

// The usual head. Its tip is at the origin, and it is one unit long.
std::span<FloatPoint const> ArrowheadOutline();
constexpr double ArrowheadHalfWidth = 0.27368;

// A line that knows how far each of its points is from the start.
class MeasuredLine
{
public:
    // By the distances on the screen, or by those between other points, one for each.
    explicit MeasuredLine(std::span<FloatPoint const> points) : MeasuredLine(points, points) {}
    MeasuredLine(std::span<FloatPoint const> points, std::span<FloatPoint const> measure);

    double length() const { return distances.back(); }
    FloatPoint at(double distance) const;
    MeasuredLine between(double start, double end) const;
    std::span<FloatPoint const> corners() const { return points; }

    // From a head's own coordinates, y up, to those of the line. It follows the line, bent no further than
    // its tip is wide.
    Transform2D headAt(double tipDistance, double headLength) const;

private:
    MeasuredLine() = default;
    std::size_t segmentAt(double distance) const;
    MeasuredLine reversed() const;

    std::vector<FloatPoint> points;
    std::vector<double> distances;
};
