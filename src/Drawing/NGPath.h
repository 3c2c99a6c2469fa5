// Outlines: what a drawing object strokes or fills, the shapes of glyphs and of stretched characters.
#pragma once

#include "Containers/NArray.h"
#include "Foundation/FEObject.h"
#include "Foundation/Geometry.h"

#include <span>

class NGraphics;

// A path of a drawing object keeps its points in device coordinates, so that a later change of the transform
// does not move them. A path without an owner keeps them as they are given. They are exact, in points: the
// curves of glyphs would show any rounding in print.
class NGConcretePath : public FERefCountedObject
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

    NGConcretePath() = default;
    explicit NGConcretePath(NGraphics* owner) : owner(owner) {}

    void moveTo(FloatPoint const& point);
    void moveTo(NPoint const& point);
    void moveTo(FixCoord x, FixCoord y) { moveTo(NPoint{x, y}); }
    void lineTo(FloatPoint const& point);
    void lineTo(NPoint const& point);
    void lineTo(FixCoord x, FixCoord y) { lineTo(NPoint{x, y}); }
    // Two control points and the end.
    void curveTo(std::span<FloatPoint const, 3> points);
    void curveTo(std::span<NPoint const, 3> points);
    // A line and then the arc of this radius that touches the lines current point - corner and corner - end.
    void arcTo(NPoint const& corner, NPoint const& end, FixCoord radius);
    // Angles are degrees, counter-clockwise on the screen from the positive x axis.
    void addArc(NRect const& oval, double start, double end);
    void addWedge(NRect const& oval, double start, double end);
    void addOval(NRect const& oval);
    void closePath();
    // What another path holds, under the present transform.
    void addPath(NGConcretePath const& path);

    // In user space, like every point that goes in.
    NPoint currentPoint() const;
    // The rectangle around all points, control points included.
    NRect getBounds() const;

    void stroke();
    void fill();
    void fillAndStroke();

    void clear() { operations.removeAll(); }

    NArray<Operation> const& getOperations() const { return operations; }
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

    FERef<NGConcretePath> reversed() const;
    FERef<NGConcretePath> translated(FixCoord dx, FixCoord dy) const;

    // Whether the signed area of the operations' points is above zero.
    bool isPositive() const;

    // The contours as lists of points; `starts` holds the index at which each begins.
    void flatten(NArray<NPoint>& points, NArray<int>& starts) const;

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

    NGraphics* owner = nullptr;
    FloatPoint contourStart;
    NStaticArray<8, Operation> operations;
};

// Halves the cubic until both control points lie within a point of the chord, and appends the end of each
// piece. The coordinates are in points.
void FlattenCurve(NArray<NPoint>& points, double const x[4], double const y[4]);

// Strokes and fills the path's outline on a drawing object, under its present transform.
void DrawNGPath(NGConcretePath const& path, NGraphics& graphics, bool stroke, bool fill);
