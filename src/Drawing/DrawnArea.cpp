#include "Drawing/DrawnArea.h"

#include "Drawing/GraphicsPath.h"
#include "Foundation/ClipPolygon.h"

#include <cmath>

namespace {

// Follows a line on the device, and gathers how far the pen reaches.
class PenReach
{
public:
    explicit PenReach(GraphicsState const& state)
        : half_(state.lineWidth / 2), hasSquareEnds_(state.lineCap == LineCap::Square),
          longestMiter_(state.lineJoin == LineJoin::Miter ? state.miterLimit : 0)
    {}
    ~PenReach() { endLine(); }
    PenReach(PenReach const&) = delete;
    PenReach& operator=(PenReach const&) = delete;

    Rect around(Rect rect)
    {
        endLine();
        InsetRect(rect, -PointsToFixCoord(half_), -PointsToFixCoord(half_));
        rect.unionWith(tips_);
        return rect;
    }

    // A segment that leaves its start towards one point, and comes to its end from another.
    void add(FloatPoint const& start, FloatPoint const& towards, FloatPoint const& from,
             FloatPoint const& end)
    {
        addBetween(start, direction(start, towards), direction(from, end), end);
    }
    void addLine(FloatPoint const& start, FloatPoint const& end)
    {
        const FloatPoint way = direction(start, end);
        addBetween(start, way, way, end);
    }
    void closeLine()
    {
        if (std::exchange(hasSegment_, false))
            join(first_, arriving_, leaving_);
    }
    void endLine()
    {
        if (!std::exchange(hasSegment_, false) || !hasSquareEnds_)
            return;
        addSquareEnd(first_, {-leaving_.x, -leaving_.y});
        addSquareEnd(last_, arriving_);
    }

private:
    void addBetween(FloatPoint const& start, FloatPoint const& leaving, FloatPoint const& arriving,
                    FloatPoint const& end)
    {
        if (leaving == FloatPoint() || arriving == FloatPoint())
            return;
        if (hasSegment_) {
            join(start, arriving_, leaving);
        } else {
            first_ = start;
            leaving_ = leaving;
        }
        hasSegment_ = true;
        last_ = end;
        arriving_ = arriving;
    }
    static FloatPoint direction(FloatPoint const& from, FloatPoint const& to)
    {
        const double x = to.x - from.x, y = to.y - from.y, length = std::sqrt(x * x + y * y);
        return length > 0 ? FloatPoint{x / length, y / length} : FloatPoint();
    }
    void addTip(FloatPoint const& at, double x, double y)
    {
        tips_.unionWithPoint({PointsToFixCoord(at.x + x * half_), PointsToFixCoord(at.y + y * half_)});
    }
    void addSquareEnd(FloatPoint const& at, FloatPoint const& outward)
    {
        addTip(at, outward.x - outward.y, outward.y + outward.x);
        addTip(at, outward.x + outward.y, outward.y - outward.x);
    }
    // The tip lies on the outer side, the further out the sharper the corner is.
    void join(FloatPoint const& at, FloatPoint const& arriving, FloatPoint const& leaving)
    {
        const double x = arriving.x - leaving.x, y = arriving.y - leaving.y;
        const double turn = std::hypot(x, y), length = 2 / std::sqrt(std::max(4 - turn * turn, 1e-12));
        if (turn > 0 && length <= longestMiter_)
            addTip(at, x / turn * length, y / turn * length);
    }

    const double half_;
    const bool hasSquareEnds_;
    const double longestMiter_; // in widths of the pen
    Rect tips_ = InvertedRect;
    bool hasSegment_ = false;
    FloatPoint first_, leaving_, last_, arriving_;
};

}

Rect BoundsOfPoints(std::span<Point const> points)
{
    Rect bounds = InvertedRect;
    for (Point const& point : points)
        bounds.unionWithPoint(point);
    return bounds;
}

bool DrawnArea::add(GraphicsState const& state, std::span<Point const> points)
{
    return !points.empty() && add(state, BoundsOfPoints(points));
}

bool DrawnArea::addLines(GraphicsState const& state, std::span<Point const> points, bool isClosed)
{
    if (points.empty())
        return false;
    PenReach pen(state);
    Rect bounds = InvertedRect;
    const auto placed = [&](Point const& point) {
        const Point device = state.transform.mapFixPoint(point);
        bounds.unionWithPoint(device);
        return FloatPoint{FixCoordToPoints(device.x), FixCoordToPoints(device.y)};
    };
    const FloatPoint first = placed(points[0]);
    FloatPoint last = first;
    for (Point const& point : points.subspan(1)) {
        const FloatPoint next = placed(point);
        pen.addLine(last, next);
        last = next;
    }
    if (isClosed) {
        pen.addLine(last, first);
        pen.closeLine();
    }
    return addDeviceRect(state, pen.around(bounds));
}

bool DrawnArea::addPath(GraphicsState const& state, GraphicsPath const& path, bool stroked)
{
    if (path.isEmpty())
        return false;
    if (!stroked)
        return addDeviceRect(state, path.getBounds());
    using Kind = GraphicsPath::OperationKind;
    PenReach pen(state);
    for (GraphicsPath::Operation const& operation : path.getOperations()) {
        std::span const points = operation.points;
        if (operation.kind == Kind::Move)
            pen.endLine();
        else if (operation.kind == Kind::Curve)
            pen.add(points[0], points[1] == points[0] ? points[2] : points[1],
                    points[2] == points[3] ? points[1] : points[2], points[3]);
        else
            pen.addLine(points[0], points[1]);
        if (operation.kind == Kind::Close)
            pen.closeLine();
    }
    return addDeviceRect(state, pen.around(path.getBounds()));
}

bool DrawnArea::add(GraphicsState const& state, Rect const& rect)
{
    Rect device = rect;
    if (!state.transform.isIdentity())
        Transform2D::mapRect(device, state.transform, rect);
    return addDeviceRect(state, device);
}

bool DrawnArea::addText(GraphicsState const& state, Rect const& ink, Transform2D const& placement)
{
    Rect device;
    Transform2D::mapRect(device, placement, ink);
    return addDeviceRect(state, device);
}

// A line or a point has no area of its own, yet what it touches counts.
bool DrawnArea::addDeviceRect(GraphicsState const& state, Rect const& rect)
{
    Rect touched = rect;
    Rect const& clip = state.clipBounds;
    touched = {std::max(touched.left, clip.left), std::max(touched.top, clip.top),
               std::min(touched.right, clip.right), std::min(touched.bottom, clip.bottom)};
    if (state.isClippedAway() || touched.left > touched.right || touched.top > touched.bottom)
        return false;
    if (!state.isClipRect() && !touched.isEmpty()) {
        ClipPolygon clipShape, shape, common;
        state.getClip(clipShape);
        shape.setRect(touched, Transform2D());
        if (!ClipPolygon::intersect(clipShape, shape, common))
            return false;
        touched = BoundsOfPoints(common.getPoints());
    }
    if (area == EmptyRect)
        area = touched;
    else
        area.unionWith(touched);
    return true;
}
