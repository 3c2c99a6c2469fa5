#include "Drawing/GraphicsPath.h"

#include "Drawing/Graphics.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

namespace {

constexpr double degree = std::numbers::pi / 180;

FloatPoint toPoints(Point const& point)
{
    return {FixCoordToPoints(point.x), FixCoordToPoints(point.y)};
}

Point toFixCoords(FloatPoint const& point)
{
    return {PointsToFixCoord(point.x), PointsToFixCoord(point.y)};
}

// What is no number is 0.
double bounded(double points)
{
    return points != points ? 0 : std::clamp(points, -CoordinateLimit, CoordinateLimit);
}

// An arc of an oval in its own terms: angles in degrees, the span at most one turn.
struct Arc
{
    FloatPoint center;
    double halfWidth, halfHeight;
    double start, span;

    FloatPoint at(double angle) const
    {
        return {center.x + halfWidth * std::cos(angle * degree),
                center.y - halfHeight * std::sin(angle * degree)};
    }
};

// An end below the start lies one turn further; a span is never more than a whole turn.
Arc arcOfOval(Rect const& oval, double start, double end)
{
    const FloatRect rect = RectToFloatRect(oval);
    double span = end - start;
    if (!std::isfinite(span))
        start = span = 0;
    else if (span < 0)
        span = std::fmod(span, 360) + 360;
    return {{(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2},
            (rect.right - rect.left) / 2,
            (rect.bottom - rect.top) / 2,
            std::fmod(start, 360),
            std::min(span, 360.0)};
}

double distanceToSegment(double px, double py, double ax, double ay, double bx, double by)
{
    const double dx = bx - ax, dy = by - ay;
    const double square = dx * dx + dy * dy;
    const double along = square == 0 ? 0 : std::clamp(((px - ax) * dx + (py - ay) * dy) / square, 0.0, 1.0);
    return std::hypot(px - ax - along * dx, py - ay - along * dy);
}

void flattenCurve(Array<Point>& points, double const x[4], double const y[4], int depth)
{
    const bool flat = distanceToSegment(x[1], y[1], x[0], y[0], x[3], y[3]) <= 1 &&
                      distanceToSegment(x[2], y[2], x[0], y[0], x[3], y[3]) <= 1;
    if (flat || depth == 0) {
        points.add({PointsToFixCoord(x[3]), PointsToFixCoord(y[3])});
        return;
    }
    double left[2][4], right[2][4];
    for (int axis = 0; axis < 2; ++axis) {
        double const* p = axis ? y : x;
        const double ab = (p[0] + p[1]) / 2, bc = (p[1] + p[2]) / 2, cd = (p[2] + p[3]) / 2;
        const double abc = (ab + bc) / 2, bcd = (bc + cd) / 2, middle = (abc + bcd) / 2;
        const double first[4] = {p[0], ab, abc, middle}, second[4] = {middle, bcd, cd, p[3]};
        std::copy(first, first + 4, left[axis]);
        std::copy(second, second + 4, right[axis]);
    }
    flattenCurve(points, left[0], left[1], depth - 1);
    flattenCurve(points, right[0], right[1], depth - 1);
}

}

void FlattenCurve(Array<Point>& points, double const x[4], double const y[4])
{
    constexpr int deepest = 16;
    flattenCurve(points, x, y, deepest);
}

FloatPoint GraphicsPath::toDevice(FloatPoint const& point) const
{
    FloatPoint mapped = point;
    if (owner)
        owner->getState()->transform.mapPoint(point, mapped);
    return {bounded(mapped.x), bounded(mapped.y)};
}

// Every contour begins with a move; one that nothing was drawn from gives way to the next.
void GraphicsPath::append(OperationKind kind, FloatPoint const& end)
{
    const int last = operations.getSize() - 1;
    if (kind != OperationKind::Move)
        continueContour();
    else if (last >= 0 && operations[last].kind == OperationKind::Move)
        operations.removeIndex(last);
    operations.add({kind, {devicePosition(), end}});
}

void GraphicsPath::continueContour()
{
    const int last = operations.getSize() - 1;
    if (last < 0 || operations[last].kind == OperationKind::Close)
        append(OperationKind::Move, contourStart = devicePosition());
}

void GraphicsPath::appendCurve(FloatPoint const& control1, FloatPoint const& control2, FloatPoint const& end)
{
    continueContour();
    operations.add({OperationKind::Curve, {devicePosition(), control1, control2, end}});
}

void GraphicsPath::moveTo(FloatPoint const& point)
{
    contourStart = toDevice(point);
    append(OperationKind::Move, contourStart);
}

void GraphicsPath::moveTo(Point const& point)
{
    moveTo(toPoints(point));
}

void GraphicsPath::lineTo(FloatPoint const& point)
{
    append(OperationKind::Line, toDevice(point));
}

void GraphicsPath::lineTo(Point const& point)
{
    lineTo(toPoints(point));
}

void GraphicsPath::curveTo(std::span<FloatPoint const, 3> points)
{
    appendCurve(toDevice(points[0]), toDevice(points[1]), toDevice(points[2]));
}

void GraphicsPath::curveTo(std::span<Point const, 3> points)
{
    curveTo(std::array{toPoints(points[0]), toPoints(points[1]), toPoints(points[2])});
}

// Cubic curves of at most a quarter turn each.
void GraphicsPath::appendArc(FloatPoint const& center, double halfWidth, double halfHeight, double start,
                             double span)
{
    const Arc arc{center, halfWidth, halfHeight, start, span};
    const int pieces = std::max(1, int(std::ceil(std::abs(span) / 90)));
    const double step = span / pieces;
    const double reach = 4.0 / 3 * std::tan(step * degree / 4);
    const auto alongTangent = [&](double angle, double distance) {
        const FloatPoint point = arc.at(angle);
        return FloatPoint{point.x - distance * halfWidth * std::sin(angle * degree),
                          point.y - distance * halfHeight * std::cos(angle * degree)};
    };
    for (int i = 0; i < pieces; ++i) {
        const double from = start + i * step, to = start + (i + 1) * step;
        appendCurve(toDevice(alongTangent(from, reach)), toDevice(alongTangent(to, -reach)),
                    toDevice(arc.at(to)));
    }
}

void GraphicsPath::arcTo(Point const& corner, Point const& end, FixCoord radius)
{
    const FloatPoint tip = toPoints(corner), from = toPoints(currentPoint()), to = toPoints(end);
    const double fromAngle = std::atan2(tip.y - from.y, from.x - tip.x) / degree;
    const double toAngle = std::atan2(tip.y - to.y, to.x - tip.x) / degree;
    // The angle between the two lines, from -180 to 180.
    const double opening = std::remainder(toAngle - fromAngle, 360);
    const double half = std::abs(opening) / 2 * degree;
    const double r = FixCoordToPoints(radius);
    const bool isStraight = from == tip || to == tip || std::abs(std::sin(2 * half)) < 1e-9;
    if (isStraight || r <= 0) {
        lineTo(corner);
        return;
    }
    const double bisector = (fromAngle + opening / 2) * degree;
    const double distance = r / std::sin(half);
    const FloatPoint center{tip.x + distance * std::cos(bisector), tip.y - distance * std::sin(bisector)};
    const double side = opening > 0 ? 1 : -1;
    const double start = fromAngle - side * 90;
    const Arc arc{center, r, r, start, -side * (180 - std::abs(opening))};
    append(OperationKind::Line, toDevice(arc.at(start)));
    appendArc(center, r, r, start, arc.span);
}

void GraphicsPath::addArc(Rect const& oval, double start, double end)
{
    const Arc arc = arcOfOval(oval, start, end);
    const FloatPoint first = toDevice(arc.at(arc.start));
    if (operations.isEmpty())
        append(OperationKind::Move, contourStart = first);
    else if (devicePosition() != first)
        append(OperationKind::Line, first);
    appendArc(arc.center, arc.halfWidth, arc.halfHeight, arc.start, arc.span);
}

void GraphicsPath::addWedge(Rect const& oval, double start, double end)
{
    const Arc arc = arcOfOval(oval, start, end);
    append(OperationKind::Move, contourStart = toDevice(arc.center));
    append(OperationKind::Line, toDevice(arc.at(arc.start)));
    appendArc(arc.center, arc.halfWidth, arc.halfHeight, arc.start, arc.span);
    closePath();
}

void GraphicsPath::addOval(Rect const& oval)
{
    const Arc arc = arcOfOval(oval, 0, 360);
    append(OperationKind::Move, contourStart = toDevice(arc.at(0)));
    appendArc(arc.center, arc.halfWidth, arc.halfHeight, 0, 360);
    closePath();
}

void GraphicsPath::closePath()
{
    const int last = operations.getSize() - 1;
    if (last >= 0 && operations[last].kind != OperationKind::Close)
        append(OperationKind::Close, contourStart);
}

Point GraphicsPath::currentPoint() const
{
    FloatPoint position = devicePosition();
    if (owner)
        owner->getState()->transform.inverse().mapPoint(position, position);
    return toFixCoords(position);
}

Rect GraphicsPath::getBounds() const
{
    if (operations.isEmpty())
        return EmptyRect;
    Rect bounds = InvertedRect;
    for (Operation const& operation : operations) {
        bounds.unionWithPoint(toFixCoords(operation.end()));
        if (operation.kind != OperationKind::Curve)
            continue;
        bounds.unionWithPoint(toFixCoords(operation.points[1]));
        bounds.unionWithPoint(toFixCoords(operation.points[2]));
    }
    return bounds;
}

void GraphicsPath::draw(PathPaint paint) const
{
    if (owner)
        owner->drawPath_(*this, paint);
}

CountedRef<GraphicsPath> GraphicsPath::translated(FixCoord dx, FixCoord dy) const
{
    const FloatPoint shift = toPoints({dx, dy});
    const auto moved = [&shift](FloatPoint const& point) {
        return FloatPoint{point.x + shift.x, point.y + shift.y};
    };
    CountedRef<GraphicsPath> copy = CountedRef<GraphicsPath>::make();
    for (Operation operation : operations) {
        std::ranges::transform(operation.points, operation.points, moved);
        copy->operations.add(operation);
    }
    copy->contourStart = moved(contourStart);
    return copy;
}

CountedRef<GraphicsPath> GraphicsPath::reversed() const
{
    CountedRef<GraphicsPath> back = CountedRef<GraphicsPath>::make();
    const int count = operations.getSize();
    for (int first = 0, end; first < count; first = end) {
        for (end = first + 1; end < count && operations[end].kind != OperationKind::Move; ++end)
            ;
        const bool closed = operations[end - 1].kind == OperationKind::Close;
        const int last = closed ? end - 2 : end - 1;
        back->moveTo(operations[last].end());
        for (int i = last; i > first; --i) {
            Operation const& operation = operations[i];
            if (operation.kind == OperationKind::Curve)
                back->appendCurve(operation.points[2], operation.points[1], operation.points[0]);
            else
                back->lineTo(operation.points[0]);
        }
        if (closed)
            back->closePath();
    }
    return back;
}

// Measured from the start of each contour, the edge that closes it adds nothing.
bool GraphicsPath::isPositive() const
{
    double area = 0;
    FloatPoint origin;
    const auto addEdge = [&](FloatPoint const& from, FloatPoint const& to) {
        area += (from.x - origin.x) * (to.y - origin.y) - (to.x - origin.x) * (from.y - origin.y);
    };
    for (Operation const& operation : operations) {
        switch (operation.kind) {
        case OperationKind::Move:
            origin = operation.end();
            break;
        case OperationKind::Line:
        case OperationKind::Close:
            addEdge(operation.points[0], operation.end());
            break;
        case OperationKind::Curve:
            for (int i = 0; i < 3; ++i)
                addEdge(operation.points[i], operation.points[i + 1]);
        }
    }
    return area > 0;
}

void GraphicsPath::flatten(Array<Point>& points, Array<int>& starts) const
{
    for (Operation const& operation : operations) {
        switch (operation.kind) {
        case OperationKind::Move:
            starts.add(points.getSize());
            points.add(toFixCoords(operation.end()));
            break;
        case OperationKind::Line:
        case OperationKind::Close:
            points.add(toFixCoords(operation.end()));
            break;
        case OperationKind::Curve: {
            double x[4], y[4];
            for (int i = 0; i < 4; ++i) {
                x[i] = operation.points[i].x;
                y[i] = operation.points[i].y;
            }
            FlattenCurve(points, x, y);
        }
        }
    }
}

void GraphicsPath::addPath(GraphicsPath const& path)
{
    for (Operation const& operation : path.operations) {
        switch (operation.kind) {
        case OperationKind::Move:
            moveTo(operation.end());
            break;
        case OperationKind::Line:
            lineTo(operation.end());
            break;
        case OperationKind::Curve:
            curveTo(std::span(operation.points).last<3>());
            break;
        case OperationKind::Close:
            closePath();
        }
    }
}

void DrawPath(GraphicsPath const& path, Graphics& graphics, PathPaint paint)
{
    if (path.isEmpty())
        return;
    GraphicsPath placed(&graphics);
    placed.addPath(path);
    placed.draw(paint);
    graphics.moveTo(placed.currentPoint());
}
