#include "Drawing/Space/PlainPieces.h"

#include "Drawing/Graphics.h"

#include <algorithm>
#include <cmath>

namespace {

using Triangle = std::array<ShadedCorner, 3>;

ShadedCorner middleOf(ShadedCorner const& a, ShadedCorner const& b)
{
    const auto mean = [](std::uint16_t one, std::uint16_t other) { return std::uint16_t((one + other) / 2); };
    return {{FixCoord((std::int64_t(a.point.x) + b.point.x) / 2),
             FixCoord((std::int64_t(a.point.y) + b.point.y) / 2)},
            {mean(a.color.red, b.color.red), mean(a.color.green, b.color.green),
             mean(a.color.blue, b.color.blue)},
            (a.opacity + b.opacity) / 2};
}

// On screens smaller steps show, and cost no file its size.
bool isPlain(Triangle const& triangle, bool isOnPixels)
{
    const int littleColor = isOnPixels ? 0x0400 : 0x0800;
    constexpr float littleOpacity = 1.0f / 32;
    const auto isAlike = [&](ShadedCorner const& a, ShadedCorner const& b) {
        return std::abs(a.color.red - b.color.red) <= littleColor &&
               std::abs(a.color.green - b.color.green) <= littleColor &&
               std::abs(a.color.blue - b.color.blue) <= littleColor &&
               std::abs(a.opacity - b.opacity) <= littleOpacity;
    };
    auto const& [a, b, c] = triangle;
    return isAlike(a, b) && isAlike(b, c) && isAlike(c, a);
}

double longestEdge(Triangle const& triangle, Transform2D const& transform)
{
    const Point a = transform.mapFixPoint(triangle[0].point), b = transform.mapFixPoint(triangle[1].point),
                c = transform.mapFixPoint(triangle[2].point);
    return std::max({PointDistance(a, b), PointDistance(b, c), PointDistance(c, a)});
}

// The corners, each moved outward.
std::array<Point, 3> grownBy(FixCoord amount, Triangle const& triangle)
{
    double x = 0, y = 0;
    for (ShadedCorner const& corner : triangle) {
        x += corner.point.x / 3.0;
        y += corner.point.y / 3.0;
    }
    std::array<Point, 3> grown;
    for (std::size_t i = 0; i < 3; ++i) {
        Point const& point = triangle[i].point;
        const double factor = 1 + amount / std::max(std::hypot(point.x - x, point.y - y), 1.0);
        grown[i] = {FixCoord(std::lround(x + (point.x - x) * factor)),
                    FixCoord(std::lround(y + (point.y - y) * factor))};
    }
    return grown;
}

void fill(Graphics& graphics, Triangle const& triangle, double opacity, int halvings, FixCoord overlap)
{
    auto const& [a, b, c] = triangle;
    if (halvings > 0 && !isPlain(triangle, graphics.hasPixels()) &&
        longestEdge(triangle, graphics.getState()->transform) > 2) {
        const ShadedCorner ab = middleOf(a, b), bc = middleOf(b, c), ca = middleOf(c, a);
        for (Triangle const& part : {Triangle{a, ab, ca}, {ab, b, bc}, {ca, bc, c}, {bc, ca, ab}})
            fill(graphics, part, opacity, halvings - 1, overlap);
        return;
    }
    const auto mean = [](int one, int other, int third) { return std::uint16_t((one + other + third) / 3); };
    const RGBColor color = {mean(a.color.red, b.color.red, c.color.red),
                            mean(a.color.green, b.color.green, c.color.green),
                            mean(a.color.blue, b.color.blue, c.color.blue)};
    graphics.setOpacity(opacity * (a.opacity + b.opacity + c.opacity) / 3);
    graphics.fillPolygon(grownBy(overlap, triangle), &color);
}

}

// Whoever shows a document antialiases, and seams would show between pieces that only touch. Translucent ones
// must not overlap.
void FillInPlainPieces(Graphics& graphics, std::array<ShadedCorner, 3> const& triangle)
{
    constexpr int mostHalvings = 6;
    const double opacity = graphics.getState()->opacity;
    const bool overlaps = !graphics.hasPixels() && opacity == 1 && AreOpaque(triangle);
    graphics.gsave();
    graphics.setAntialiasing(false);
    fill(graphics, triangle, opacity, mostHalvings, overlaps ? FixCoordsPerPoint / 2 : 0);
    graphics.grestore();
}
