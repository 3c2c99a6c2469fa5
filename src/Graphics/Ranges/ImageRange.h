// How far a graphic is drawn beyond its plot range: thick lines, large points, texts, offsets in points.
//
// At a scale of s points for a unit of the plot, what is u in the plot and a points from there stands at
// u s + a. So of all that is added only the outermost lines in s matter, and they answer both questions: how
// large the picture is at a scale, and at which scale it has a size.
#pragma once

#include "Foundation/Transform2D.h"
#include "Graphics/Ranges/PlotRange.h"

#include <algorithm>
#include <vector>

class CoordinateArray;
struct GraphicCoordinate;
struct LengthValue;

// Where texts leave a plot no room: next to nothing, also for values that are very large themselves.
inline double LeastScaleOf(PlotInterval const& range)
{
    return 0x1p-126 / std::max(range.length(), 1.0);
}

struct ImageRangeRequest
{
    struct End
    {
        bool isPadded = false; // the padding is given: nothing that is drawn adds to it
        double padding = 0;    // points
        bool isOpen = true;    // the content counts here; elsewhere it is cut off, or may stick out
    };

    int axis = 0; // 0 is across, 1 up
    PlotRange range;
    End low, high;
    FloatPoint printersPoint = {1, 1}; // in the graphic's own points
    // What a length means on this axis that is a part of the plot's width.
    double unitsPerWidth = 0, pointsPerWidth = 0;
};

// Goes through the boxes of a graphic for one axis.
class ImageRangeProbe
{
public:
    explicit ImageRangeProbe(ImageRangeRequest const& request);

    // A point of a primitive with as much around it: half the width of a line, the radius of a dot.
    void addPoint(GraphicCoordinate const& point, LengthValue const& around);
    void addPoints(CoordinateArray const& points, LengthValue const& around);
    // For a shape: a point of the plot, and a way from there in printer's points, y up. Whoever adds several
    // asks first whether the shape's own place takes part: the range may leave it out.
    bool takesPart(FloatPoint const& plain) const;
    // These two of a coordinate. False where it does not take part.
    bool findPlace(GraphicCoordinate const& point, FloatPoint& plain, FloatPoint& offset) const;
    void addPlace(FloatPoint const& plain, FloatPoint const& offset, LengthValue const& around);

    // Acts on what is added: a transformation puts its own before what is there, and restores this.
    Transform2D transform;

    // For who lays out the graphic.

    // What comes from now on is the content itself, or an ornament such as a tick.
    void setIsContent(bool isContent);
    bool needsVisit() const { return countsLow || countsHigh; }

    // A value v of the plot stands at v scale + offset, counted in points from the lower end.
    struct Fit
    {
        double scale = 1, offset = 0, length = 0;
    };
    Fit fitToLength(double length) const;
    Fit fitToScale(double scale) const;

private:
    struct Line
    {
        double units, points;

        double at(double scale) const { return units * scale + points; }
    };
    // The highest of many lines, as a function of the scale. There is always one.
    class Envelope
    {
    public:
        explicit Envelope(Line const& first);
        void add(Line const& line);
        Line const& highestAt(double scale) const;
        Line const& steepest() const;

    private:
        void dropHiddenLines();

        std::vector<Line> lines;
    };

    // Where the range ends, with the padding that is given.
    static Line endOf(ImageRangeRequest const& request, double place, ImageRangeRequest::End const& end);
    bool isInRange(double place) const;

    ImageRangeRequest const request;
    bool isContent = true, countsLow = true, countsHigh = true;
    Envelope above, below; // the latter upside down
};
