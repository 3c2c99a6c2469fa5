// Outlines: what a drawing object strokes or fills, the shapes of glyphs and of stretched characters.
#pragma once

#include "Containers/Array.h"
#include "Foundation/CountedObject.h"
#include "Foundation/Geometry.h"

#include <span>

class Graphics;

enum class PathPaint : uint8_t
{
    Stroke,
    Fill,
    FillAndStroke
};
constexpr bool Strokes(PathPaint paint)
{
    return paint != PathPaint::Fill;
}
constexpr bool Fills(PathPaint paint)
{
    return paint != PathPaint::Stroke;
}

// A path of a drawing object keeps its points in device coordinates, so that a later change of the transform
// does not move them. A path without an owner keeps them as they are given. They are exact, in points: the
// curves of glyphs would show any rounding in print.
class GraphicsPath : public CountedObject
{
public:
    enum class OperationKind : uint8_t
    {
        Move,
        Line,
        Curve,
        Close
    };

    // The start, two control points and the end of a curve; a move and a line have only an end, and a close
    // ends where its contour began.
    struct Operation
    {
        OperationKind kind = OperationKind::Move;
        FloatPoint points[4] = {};

        FloatPoint const& end() const { return points[kind == OperationKind::Curve ? 3 : 1]; }
    };

    GraphicsPath() = default;
    explicit GraphicsPath(Graphics* owner) : owner(owner) {}

    void moveTo(FloatPoint const& point);
    void moveTo(Point const& point);
    void moveTo(FixCoord x, FixCoord y) { moveTo(Point{x, y}); }
    void lineTo(FloatPoint const& point);
    void lineTo(Point const& point);
    void lineTo(FixCoord x, FixCoord y) { lineTo(Point{x, y}); }
    // Two control points and the end.
    void curveTo(std::span<FloatPoint const, 3> points);
    void curveTo(std::span<Point const, 3> points);
    // A line and then the arc of this radius that touches the lines current point - corner and corner - end.
    void arcTo(Point const& corner, Point const& end, FixCoord radius);
    // Angles are degrees, counter-clockwise on the screen from the positive x axis.
    void addArc(Rect const& oval, double start, double end);
    void addWedge(Rect const& oval, double start, double end);
    void addOval(Rect const& oval);
    void closePath();
    // What another path holds, under the present transform.
    void addPath(GraphicsPath const& path);

    // In user space, like every point that goes in.
    Point currentPoint() const;
    // The rectangle around all points, control points included.
    Rect getBounds() const;

    // By its owner.
    void draw(PathPaint paint) const;

    void clear() { operations.removeAll(); }

    Array<Operation> const& getOperations() const { return operations; }
    bool isEmpty() const { return operations.isEmpty(); }

    // Calls visit(operation, index) in order; an answer of true stops the walk, and is answered.
    template <class Visit>
    bool walkOperations(Visit&& visit) const
    {
        int index = 0;
        for (Operation const& operation : operations)
            if (visit(operation, index++))
                return true;
        return false;
    }
    // Calls visit(start, end, index) for every straight segment, the closing one of a contour included.
    template <class Visit>
    bool walkSegments(Visit&& visit) const
    {
        FloatPoint position;
        return walkOperations([&](Operation const& operation, int index) {
            const FloatPoint start = position;
            position = operation.end();
            const bool straight =
                operation.kind == OperationKind::Line || operation.kind == OperationKind::Close;
            return straight && visit(start, position, index);
        });
    }

    CountedRef<GraphicsPath> reversed() const;
    CountedRef<GraphicsPath> translated(FixCoord dx, FixCoord dy) const;

    // Whether the signed area of the operations' points is above zero.
    bool isPositive() const;

    // The contours as lists of points; `starts` holds the index at which each begins.
    void flatten(Array<Point>& points, Array<int>& starts) const;

private:
    FloatPoint toDevice(FloatPoint const& point) const;
    FloatPoint devicePosition() const
    {
        return operations.isEmpty() ? FloatPoint{} : operations[operations.getSize() - 1].end();
    }
    void append(OperationKind kind, FloatPoint const& end);
    void continueContour();
    void appendCurve(FloatPoint const& control1, FloatPoint const& control2, FloatPoint const& end);
    void appendArc(FloatPoint const& center, double halfWidth, double halfHeight, double start, double span);

    Graphics* owner = nullptr;
    FloatPoint contourStart;
    InlineArray<8, Operation> operations;
};

// Halves the cubic until both control points lie within a point of the chord, and appends the end of each
// piece. The coordinates are in points.
void FlattenCurve(Array<Point>& points, double const x[4], double const y[4]);

// Draws the path's outline on a drawing object, under its present transform.
void DrawPath(GraphicsPath const& path, Graphics& graphics, PathPaint paint);
