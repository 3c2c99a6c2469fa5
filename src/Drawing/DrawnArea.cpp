#include "Drawing/DrawnArea.h"

#include "Drawing/NGPath.h"
#include "Foundation/NPolygon.h"

#include <cmath>

namespace {

// Follows a line on the device, and gathers how far the pen reaches.
class PenReach
{
public:
    explicit PenReach(NGState const& state)
        : half_(state.getDeviceLineWidth() / 2), hasSquareEnds_(state.getLineCap() == LineCap::Square),
          longestMiter_(state.getLineJoin() == LineJoin::Miter ? state.getMiterLimit() : 0)
    {}
    ~PenReach() { endLine(); }
    PenReach(PenReach const&) = delete;
    PenReach& operator=(PenReach const&) = delete;

    NRect around(NRect rect)
    {
        endLine();
        InsetNRect(rect, -PointsToFixCoord(half_), -PointsToFixCoord(half_));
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
    NRect tips_ = InvertedNRect;
    bool hasSegment_ = false;
    FloatPoint first_, leaving_, last_, arriving_;
};

}

NRect BoundsOfPoints(std::span<NPoint const> points)
{
    NRect bounds = InvertedNRect;
    for (NPoint const& point : points)
        bounds.unionWithPoint(point);
    return bounds;
}

bool DrawnArea::add(NGState const& state, std::span<NPoint const> points)
{
    return !points.empty() && add(state, BoundsOfPoints(points));
}

bool DrawnArea::addLines(NGState const& state, std::span<NPoint const> points, bool isClosed)
{
    if (points.empty())
        return false;
    PenReach pen(state);
    NRect bounds = InvertedNRect;
    const auto placed = [&](NPoint const& point) {
        const NPoint device = state.transform().mapFixPoint(point);
        bounds.unionWithPoint(device);
        return FloatPoint{FixCoordToPoints(device.x), FixCoordToPoints(device.y)};
    };
    const FloatPoint first = placed(points[0]);
    FloatPoint last = first;
    for (NPoint const& point : points.subspan(1)) {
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

bool DrawnArea::addPath(NGState const& state, NGConcretePath const& path, bool stroked)
{
    if (path.isEmpty())
        return false;
    if (!stroked)
        return addDeviceRect(state, path.getBounds());
    using Kind = NGConcretePath::OperationKind;
    PenReach pen(state);
    for (NGConcretePath::Operation const& operation : path.getOperations()) {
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

bool DrawnArea::add(NGState const& state, NRect const& rect)
{
    NRect device = rect;
    if (!state.transform().isIdentity())
        Transform2D::mapRect(device, state.transform(), rect);
    return addDeviceRect(state, device);
}

bool DrawnArea::addText(NGState const& state, NRect const& ink, Transform2D const& placement)
{
    NRect device;
    Transform2D::mapRect(device, placement, ink);
    return addDeviceRect(state, device);
}

// A line or a point has no area of its own, yet what it touches counts.
bool DrawnArea::addDeviceRect(NGState const& state, NRect const& rect)
{
    NRect touched = rect;
    NRect const& clip = state.getClipBounds();
    touched = {std::max(touched.left, clip.left), std::max(touched.top, clip.top),
               std::min(touched.right, clip.right), std::min(touched.bottom, clip.bottom)};
    if (state.isClippedAway() || touched.left > touched.right || touched.top > touched.bottom)
        return false;
    if (!state.isClipRect() && !touched.isEmpty()) {
        NPolygon clipShape, shape, common;
        state.getClip(clipShape);
        shape.setRect(touched, Transform2D());
        if (!NPolygon::intersect(clipShape, shape, common))
            return false;
        touched = BoundsOfPoints(common.getPoints());
    }
    if (area == EmptyRect)
        area = touched;
    else
        area.unionWith(touched);
    return true;
}
