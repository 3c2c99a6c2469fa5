// Points, rectangles and units. Boxes lay out, cells place themselves and everything draws in these; y grows
// downward. All are plain values, zero when made.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>

// A length in 1/16 of a point. At magnification 1 a point is one pixel.
using FixCoord = std::int32_t;

constexpr FixCoord FixCoordsPerPoint = 16;
constexpr FixCoord UnboundedWidth = 1 << 30;
constexpr double CoordinateLimit = 1 << 26; // points

// Sums and differences that may involve unbounded coordinates stop at the ends of the range.
constexpr FixCoord SaturatedFixCoord(std::int64_t value)
{
    constexpr std::int64_t least = std::numeric_limits<FixCoord>::min();
    constexpr std::int64_t most = std::numeric_limits<FixCoord>::max();
    return FixCoord(std::clamp(value, least, most));
}

// Between the two bounds, in whichever order they come.
constexpr FixCoord ClampBetween(FixCoord value, FixCoord a, FixCoord b)
{
    return std::clamp(value, std::min(a, b), std::max(a, b));
}

// A coordinate that a transform or a conversion gives stays within these bounds.
constexpr FixCoord BoundedFixCoord(std::int64_t value)
{
    return FixCoord(value > UnboundedWidth    ? UnboundedWidth
                    : value < -UnboundedWidth ? -UnboundedWidth
                                              : value);
}

// The one way from a double to a FixCoord: rounded half away from zero, at most CoordinateLimit; NaN gives 0.
constexpr FixCoord PointsToFixCoord(double points)
{
    if (points != points)
        return 0;
    const double scaled = std::clamp(points, -CoordinateLimit, CoordinateLimit) * FixCoordsPerPoint;
    return FixCoord(scaled + (scaled < 0 ? -0.5 : 0.5));
}

constexpr double FixCoordToPoints(FixCoord coordinate)
{
    return coordinate / double(FixCoordsPerPoint);
}

// Whole points, downward, within what 16 bits can hold twice.
constexpr short FixCoordToShort(FixCoord coordinate)
{
    return short(std::clamp(coordinate >> 4, -16374, 16374));
}

constexpr FixCoord FloorToPoint(FixCoord coordinate)
{
    return coordinate & ~(FixCoordsPerPoint - 1);
}

constexpr FixCoord RoundToPoint(FixCoord coordinate)
{
    return FloorToPoint(SaturatedFixCoord(std::int64_t(coordinate) + FixCoordsPerPoint / 2));
}

constexpr FixCoord CeilToPoint(FixCoord coordinate)
{
    return FloorToPoint(SaturatedFixCoord(std::int64_t(coordinate) + FixCoordsPerPoint - 1));
}

struct Point
{
    FixCoord x = 0, y = 0;

    friend constexpr bool operator==(Point const&, Point const&) = default;
};

struct Rect
{
    FixCoord left = 0, top = 0, right = 0, bottom = 0;

    constexpr FixCoord width() const { return SaturatedFixCoord(std::int64_t(right) - left); }
    constexpr FixCoord height() const { return SaturatedFixCoord(std::int64_t(bottom) - top); }
    constexpr bool isEmpty() const { return left >= right || top >= bottom; }
    // Its edges count.
    constexpr bool contains(Point point) const
    {
        return point.x >= left && point.x <= right && point.y >= top && point.y <= bottom;
    }

    // These grow to the smaller lefts and tops and the larger rights and bottoms, so they start best from
    // InvertedRect.
    constexpr void unionWith(Rect const& other)
    {
        left = std::min(left, other.left);
        top = std::min(top, other.top);
        right = std::max(right, other.right);
        bottom = std::max(bottom, other.bottom);
    }
    constexpr void unionWithPoint(Point point) { unionWith({point.x, point.y, point.x, point.y}); }

    friend constexpr bool operator==(Rect const&, Rect const&) = default;
};

// Rectangles under a name that says whose coordinates they hold.
using ScreenRect = Rect;
using LocalRect = Rect;

constexpr Rect EmptyRect{};
constexpr Rect LargeRect{-(1 << 29), -(1 << 29), 1 << 29, 1 << 29};
constexpr Rect UnboundedRect{-(1 << 30), -(1 << 30), 1 << 30, 1 << 30};
// The start of every union.
constexpr Rect InvertedRect{1 << 30, 1 << 30, -(1 << 30), -(1 << 30)};

// In points.
struct FloatPoint
{
    double x = 0, y = 0;

    friend constexpr bool operator==(FloatPoint const&, FloatPoint const&) = default;
};

struct FloatRect
{
    double left = 0, right = 0, bottom = 0, top = 0;

    friend constexpr bool operator==(FloatRect const&, FloatRect const&) = default;
};

struct RGBColor
{
    std::uint16_t red = 0, green = 0, blue = 0;

    friend constexpr bool operator==(RGBColor const&, RGBColor const&) = default;
};

// The common part; EmptyRect and false when there is none. `common` may be one of the two.
constexpr bool IntersectRects(Rect const& a, Rect const& b, Rect& common)
{
    common = {std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right),
              std::min(a.bottom, b.bottom)};
    if (!common.isEmpty())
        return true;
    common = EmptyRect;
    return false;
}

// The rectangle around both, of which an empty one does not count.
constexpr void UniteRects(Rect& around, Rect const& a, Rect const& b)
{
    Rect all = InvertedRect;
    for (Rect const* rect : {&a, &b})
        if (!rect->isEmpty())
            all.unionWith(*rect);
    around = all.isEmpty() ? EmptyRect : all;
}

constexpr void InsetRect(Rect& rect, FixCoord dx, FixCoord dy)
{
    rect = {SaturatedFixCoord(std::int64_t(rect.left) + dx), SaturatedFixCoord(std::int64_t(rect.top) + dy),
            SaturatedFixCoord(std::int64_t(rect.right) - dx),
            SaturatedFixCoord(std::int64_t(rect.bottom) - dy)};
}

constexpr void OffsetRect(Rect& rect, FixCoord dx, FixCoord dy)
{
    rect = {SaturatedFixCoord(std::int64_t(rect.left) + dx), SaturatedFixCoord(std::int64_t(rect.top) + dy),
            SaturatedFixCoord(std::int64_t(rect.right) + dx),
            SaturatedFixCoord(std::int64_t(rect.bottom) + dy)};
}

constexpr Rect RectFromCorners(Point a, Point b)
{
    return {std::min(a.x, b.x), std::min(a.y, b.y), std::max(a.x, b.x), std::max(a.y, b.y)};
}

// Where a rectangle can be dragged.
enum class RectHandle
{
    LeftTop = 6,
    LeftBottom,
    RightTop,
    RightBottom,
    Left,
    Right,
    Top,
    Bottom,
};

// The place of a handle; any other code means the centre.
constexpr Point RectHandlePoint(Rect const& rect, int code)
{
    const FixCoord middleX = FixCoord(rect.left + (std::int64_t(rect.right) - rect.left) / 2);
    const FixCoord middleY = FixCoord(rect.top + (std::int64_t(rect.bottom) - rect.top) / 2);
    switch (RectHandle(code)) {
    case RectHandle::LeftTop:
        return {rect.left, rect.top};
    case RectHandle::LeftBottom:
        return {rect.left, rect.bottom};
    case RectHandle::RightTop:
        return {rect.right, rect.top};
    case RectHandle::RightBottom:
        return {rect.right, rect.bottom};
    case RectHandle::Left:
        return {rect.left, middleY};
    case RectHandle::Right:
        return {rect.right, middleY};
    case RectHandle::Top:
        return {middleX, rect.top};
    case RectHandle::Bottom:
        return {middleX, rect.bottom};
    }
    return {middleX, middleY};
}

constexpr FloatRect RectToFloatRect(Rect const& rect)
{
    return {FixCoordToPoints(rect.left), FixCoordToPoints(rect.right), FixCoordToPoints(rect.bottom),
            FixCoordToPoints(rect.top)};
}

constexpr Rect FloatRectToRect(FloatRect const& rect)
{
    return {PointsToFixCoord(rect.left), PointsToFixCoord(rect.top), PointsToFixCoord(rect.right),
            PointsToFixCoord(rect.bottom)};
}

constexpr void ClampRectToCoordinateLimits(double& left, double& top, double& right, double& bottom)
{
    for (double* side : {&left, &top, &right, &bottom})
        *side = std::clamp(*side, -CoordinateLimit, CoordinateLimit);
}

inline double PointDistance(Point a, Point b)
{
    return std::hypot(double(a.x) - b.x, double(a.y) - b.y) / FixCoordsPerPoint;
}
