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
constexpr FixCoord NClamp(FixCoord value, FixCoord a, FixCoord b)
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

struct NPoint
{
    FixCoord x = 0, y = 0;

    friend constexpr bool operator==(NPoint const&, NPoint const&) = default;
};

struct NRect
{
    FixCoord left = 0, top = 0, right = 0, bottom = 0;

    constexpr FixCoord width() const { return SaturatedFixCoord(std::int64_t(right) - left); }
    constexpr FixCoord height() const { return SaturatedFixCoord(std::int64_t(bottom) - top); }
    constexpr bool isEmpty() const { return left >= right || top >= bottom; }
    // Its edges count.
    constexpr bool contains(NPoint point) const
    {
        return point.x >= left && point.x <= right && point.y >= top && point.y <= bottom;
    }

    // These grow to the smaller lefts and tops and the larger rights and bottoms, so they start best from
    // InvertedNRect.
    constexpr void unionWith(NRect const& other)
    {
        left = std::min(left, other.left);
        top = std::min(top, other.top);
        right = std::max(right, other.right);
        bottom = std::max(bottom, other.bottom);
    }
    constexpr void unionWithPoint(NPoint point) { unionWith({point.x, point.y, point.x, point.y}); }

    friend constexpr bool operator==(NRect const&, NRect const&) = default;
};

// Rectangles under a name that says whose coordinates they hold.
using ScreenNRect = NRect;
using LocalNRect = NRect;

constexpr NRect EmptyRect{};
constexpr NRect LargeNRect{-(1 << 29), -(1 << 29), 1 << 29, 1 << 29};
constexpr NRect UnboundedNRect{-(1 << 30), -(1 << 30), 1 << 30, 1 << 30};
// The start of every union.
constexpr NRect InvertedNRect{1 << 30, 1 << 30, -(1 << 30), -(1 << 30)};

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

using Coord2D = FloatPoint;

struct RGBColor
{
    std::uint16_t red = 0, green = 0, blue = 0;

    friend constexpr bool operator==(RGBColor const&, RGBColor const&) = default;
};

// The common part; EmptyRect and false when there is none. `common` may be one of the two.
constexpr bool SectNRect(NRect const& a, NRect const& b, NRect& common)
{
    common = {std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right),
              std::min(a.bottom, b.bottom)};
    if (!common.isEmpty())
        return true;
    common = EmptyRect;
    return false;
}

// The rectangle around both, of which an empty one does not count.
constexpr void UnionNRect(NRect& around, NRect const& a, NRect const& b)
{
    NRect all = InvertedNRect;
    for (NRect const* rect : {&a, &b})
        if (!rect->isEmpty())
            all.unionWith(*rect);
    around = all.isEmpty() ? EmptyRect : all;
}

constexpr void InsetNRect(NRect& rect, FixCoord dx, FixCoord dy)
{
    rect = {SaturatedFixCoord(std::int64_t(rect.left) + dx), SaturatedFixCoord(std::int64_t(rect.top) + dy),
            SaturatedFixCoord(std::int64_t(rect.right) - dx),
            SaturatedFixCoord(std::int64_t(rect.bottom) - dy)};
}

constexpr void OffsetNRect(NRect& rect, FixCoord dx, FixCoord dy)
{
    rect = {SaturatedFixCoord(std::int64_t(rect.left) + dx), SaturatedFixCoord(std::int64_t(rect.top) + dy),
            SaturatedFixCoord(std::int64_t(rect.right) + dx),
            SaturatedFixCoord(std::int64_t(rect.bottom) + dy)};
}

constexpr NRect RectFromCorners(NPoint a, NPoint b)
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
constexpr NPoint RectHandlePoint(NRect const& rect, int code)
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

constexpr FloatRect NRectToFloatRect(NRect const& rect)
{
    return {FixCoordToPoints(rect.left), FixCoordToPoints(rect.right), FixCoordToPoints(rect.bottom),
            FixCoordToPoints(rect.top)};
}

constexpr NRect FloatRectToNRect(FloatRect const& rect)
{
    return {PointsToFixCoord(rect.left), PointsToFixCoord(rect.top), PointsToFixCoord(rect.right),
            PointsToFixCoord(rect.bottom)};
}

constexpr void ClampRectToCoordinateLimits(double& left, double& top, double& right, double& bottom)
{
    for (double* side : {&left, &top, &right, &bottom})
        *side = std::clamp(*side, -CoordinateLimit, CoordinateLimit);
}

inline double PointDistance(NPoint a, NPoint b)
{
    return std::hypot(double(a.x) - b.x, double(a.y) - b.y) / FixCoordsPerPoint;
}
