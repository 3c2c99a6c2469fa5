// What the axes of a graphic cover.
#pragma once

#include "Foundation/Transform2D.h"

#include <array>
#include <span>
#include <vector>

class ExprObject;
class CoordinateArray;

// One axis. It is finite, ascends, and is wide enough to be divided: only ranges that a PlotRangeProbe has
// found are kept.
struct PlotInterval
{
    double min = 0, max = 1;

    double length() const { return max - min; }
    double at(double fraction) const { return min + fraction * length(); }
    friend bool operator==(PlotInterval const&, PlotInterval const&) = default;
};

using PlotRange = std::array<PlotInterval, 3>; // x, y and, in space, z

// One end of an axis, as the option PlotRange has it.
struct PlotRangeEnd
{
    enum Kind : std::uint8_t
    {
        All,       // where the outermost point is
        Automatic, // without those far out
        Fixed
    };
    Kind kind = All;
    double value = 0;

    bool followsContent() const { return kind != Fixed; }
};
PlotRangeEnd PlotRangeEndFrom(double setting);

// Room beyond one end, as PlotRangePadding has it.
struct PlotRangePadding
{
    enum Kind : std::uint8_t
    {
        None,
        Automatic,
        Absolute,
        Scaled // a part of what shows
    };
    Kind kind = Automatic;
    double amount = 0;
};

struct PlotRangeRequest
{
    struct Axis
    {
        PlotRangeEnd low, high;
        PlotRangePadding lowPadding, highPadding;
        bool showsOrigin = false;
        double origin = 0; // comes into view, unless the end that keeps it out is fixed
    };
    std::array<Axis, 3> axes;
    int dimension = 2;
    double aspectRatio = 0; // height to width; 0 gives both axes the same unit
};
// Both ends of each axis. What is wrong is reported and counts as Automatic.
void ReadPlotRangePadding(ExprObject const* option, PlotRangeRequest& request);

// Goes through the content of a graphic and gathers the points that its boxes add.
class PlotRangeProbe
{
public:
    explicit PlotRangeProbe(PlotRangeRequest const& request);

    // Plain coordinates. What is no finite number does not count.
    void addPoint(double x, double y);
    void addPoint(double x, double y, double z);
    // Those of the points that have a place in the plot.
    void addPoints(CoordinateArray const& points);

    // Acts on points in the plane: a transformation puts its own before what is there, and restores this.
    Transform2D transform;

    PlotRange range();

private:
    struct Axis
    {
        double least, most;
        std::vector<double> samples; // where an end is Automatic
    };
    bool needsEachPoint() const;
    void add(std::size_t axis, double value);
    PlotInterval covered(PlotRangeRequest::Axis const& asked, Axis& found) const;
    void addPadding(std::span<PlotInterval> shown) const;

    PlotRangeRequest const& request;
    std::array<Axis, 3> axes;
};
