// Polygons as clip areas. Coordinates are FixCoord, areas are square pixels.
#pragma once

#include "Containers/Array.h"
#include "Foundation/Geometry.h"

class Transform2D;

using PointArray = Array<Point>;

// A line through two points. Its inner side is on the left for whoever walks from start to end, y downward.
struct StraightLine
{
    Point start, end;
};

class ClipPolygon
{
public:
    std::span<Point const> getPoints() const { return points; }
    Rect const& getBounds() const { return bounds; }
    // Whether it is an upright rectangle.
    bool isRect() const { return isRectangle; }

    void setPoints(std::span<Point const> source, Transform2D const& transform);
    void setRect(Rect const& rect, Transform2D const& transform);

    double area() const;
    bool isConvex() const;

    // True when something is left.
    bool clipToRect(Rect const& rect, ClipPolygon& result) const;
    // The clip polygon is convex.
    static bool intersect(ClipPolygon const& clip, ClipPolygon const& subject, ClipPolygon& result);

    // False when the lines are parallel.
    static bool getLineIntersection(StraightLine const& a, StraightLine const& b, Point& point);
    static bool isInsideEdge(StraightLine const& line, Point point);
    static double signedArea(std::span<Point const> points);
    // What lies within the rectangle, or within its left and right edges only. `output` always gets three
    // points.
    static bool clipPointsToRect(std::span<Point const> points, Rect const& rect, PointArray& output);

private:
    void updateShape();

    PointArray points;
    Rect bounds = EmptyRect;
    bool isRectangle = false;
};
