#include "Drawing/Triangulation.h"

#include <cmath>
#include <gtest/gtest.h>
#include <numbers>
#include <random>

namespace {

struct Measured
{
    double area = 0, outline = 0;
};

Measured measure(std::vector<FloatPoint> const& points)
{
    const OutlineTriangles pieces = TriangulateOutline(points);
    const auto placeOf = [&](int corner) {
        const std::size_t number = std::size_t(corner);
        return number < points.size() ? points[number] : pieces.crossings[number - points.size()].place;
    };
    Measured sum;
    for (std::size_t i = 0; i < pieces.triangles.size(); ++i) {
        FloatPoint places[3];
        for (std::size_t side = 0; side < 3; ++side)
            places[side] = placeOf(pieces.triangles[i][side]);
        auto const& [a, b, c] = places;
        const double twice = (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
        EXPECT_GE(twice, 0);
        sum.area += twice / 2;
        for (std::size_t side = 0; side < 3; ++side) {
            FloatPoint const &from = places[side], &to = places[(side + 1) % 3];
            if (pieces.outlines[i] >> side & 1)
                sum.outline += std::hypot(to.x - from.x, to.y - from.y);
        }
    }
    return sum;
}

Measured expected(std::vector<FloatPoint> const& points)
{
    Measured sum;
    for (std::size_t i = 0; i < points.size(); ++i) {
        FloatPoint const &from = points[i], &to = points[(i + 1) % points.size()];
        sum.area += (from.x * to.y - from.y * to.x) / 2;
        sum.outline += std::hypot(to.x - from.x, to.y - from.y);
    }
    return sum;
}

std::vector<FloatPoint> around(int count, auto const& radius)
{
    std::vector<FloatPoint> points;
    for (int i = 0; i < count; ++i) {
        const double angle = 2 * std::numbers::pi * i / count;
        points.push_back({radius(angle, i) * std::cos(angle), radius(angle, i) * std::sin(angle)});
    }
    return points;
}

}

TEST(Tessellator, KeepsTheAreaAndTheEdgesOfOutlinesWithManyCorners)
{
    const auto flower = [](double angle, int) { return 1 + 0.2 * std::sin(5 * angle); };
    const auto spikes = [](double, int i) { return 1 + 0.1 * (i % 2); };
    for (std::vector<FloatPoint> const& points :
         {around(100, flower), around(30'000, flower), around(30'000, spikes), around(200'000, flower)}) {
        const Measured is = measure(points), should = expected(points);
        EXPECT_NEAR(is.area, should.area, 1e-6);
        EXPECT_NEAR(is.outline, should.outline, 1e-6 * should.outline);
    }
}

// Its edges cross each other millions of times.
TEST(Tessellator, FillsTanglesAtOnce)
{
    std::minstd_rand random;
    std::vector<FloatPoint> points;
    for (int i = 0; i < 10'000; ++i)
        points.push_back({double(random()), double(random())});
    EXPECT_EQ(TriangulateOutline(points).triangles.size(), points.size() - 2);
}
