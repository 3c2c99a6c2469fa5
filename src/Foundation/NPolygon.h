// Polygons as clip areas. Coordinates are FixCoord, areas are square pixels.
#pragma once

#include "Containers/NArray.h"
#include "Foundation/Geometry.h"

class Transform2D;

using MutablePointArray = NArray<NPoint>;

// A line through two points. Its inner side is on the left for whoever walks from start to end, y downward.
struct NLine
{
    NPoint start, end;
};

class NPolygon
{
public:
    std::span<NPoint const> getPoints() const { return points; }
    NRect const& getBounds() const { return bounds; }
    // Whether it is an upright rectangle.
    bool isRect() const { return isRectangle; }

    void setPoints(std::span<NPoint const> source, Transform2D const& transform);
    void setRect(NRect const& rect, Transform2D const& transform);

    double area() const;
    bool isConvex() const;

    // True when something is left.
    bool clipToRect(NRect const& rect, NPolygon& result) const;
    // The clip polygon is convex.
    static bool intersect(NPolygon const& clip, NPolygon const& subject, NPolygon& result);

    // False when the lines are parallel.
    static bool getLineIntersection(NLine const& a, NLine const& b, NPoint& point);
    static bool isInsideEdge(NLine const& line, NPoint point);
    static double signedArea(std::span<NPoint const> points);
    // What lies within the rectangle, or within its left and right edges only. `output` always gets three
    // points.
    static bool clipPointsToRect(std::span<NPoint const> points, NRect const& rect,
                                 MutablePointArray& output);

private:
    void updateShape();

    MutablePointArray points;
    NRect bounds = EmptyRect;
    bool isRectangle = false;
};
